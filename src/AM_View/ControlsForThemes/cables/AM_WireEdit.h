// One change of the cables by the user, which takes along whatever is chained to them.
#pragma once

#include <string_view>
#include <vector>

class AM_PortValue;
class AM_View_WireIn;
class AM_ViewControl;
struct ParamInfo;

// Notes every parameter that it writes in the undo step that is being gathered. When it ends, the
// boss stores chains and colours. It lives within one event.
class AM_WireEdit {
public:
    explicit AM_WireEdit(AM_ViewControl& actor);
    ~AM_WireEdit();
    AM_WireEdit(const AM_WireEdit&) = delete;
    AM_WireEdit& operator=(const AM_WireEdit&) = delete;

    const std::vector<AM_View_WireIn*>& getPlugs() const { return plugs_; }

    // Straight to the source, by the parameter's value or by the name of the source's plug. False,
    // and nothing changes, when the parameter doesn't offer that source.
    void connect(AM_View_WireIn& plug, float value);
    bool connect(AM_View_WireIn& plug, std::string_view sourcePlug);
    void unplug(AM_View_WireIn& plug) { connect(plug, 0.0f); }
    // To the source of a plug that has one, by way of that plug.
    void chain(AM_View_WireIn& plug, AM_View_WireIn& proxy);
    // The second plug takes the place of the first, which is unplugged even if it can't.
    void move(AM_View_WireIn& from, AM_View_WireIn& to);
    void recolour(AM_View_WireIn& plug, int colourIndex);

private:
    std::vector<AM_View_WireIn*> findFollowers(const AM_View_WireIn& plug) const;
    void write(AM_View_WireIn& plug, int port, const AM_PortValue& value);

    std::vector<AM_View_WireIn*> plugs_;
    std::vector<const ParamInfo*> notedParameters_;
};
