// Simple modules hear of changes before they run.
#include "AudioModulesFrame/stock/AM_SimpleAudioObject.h"

#include "support/ModuleTree.h"
#include "support/TwoVoices.h"

#include <gtest/gtest.h>
#include <string>

namespace AM_SimpleAudioObject_test {

constexpr ParamInfo parameters[] = {
    {"A", "A", ParamKind::continuous, 0, 1, 0, ParamFlag::knob},
    {"B", "B", ParamKind::continuous, 0, 1, 0, ParamFlag::knob},
};

// Writes down what each voice is told.
class Diary : public AM_SimpleAudioObject {
public:
    Diary() : AM_SimpleAudioObject(nullptr, "Diary: Diary") {
        addTypeFlags(AM_TYPE_GateEvents);
        setParameterTable(parameters);
    }
    std::string read(uint32_t voice) { return std::exchange(entries[voice], ""); }

    std::vector<std::string> entries;

protected:
    class Writer : public Voice {
    public:
        explicit Writer(Diary& diary, size_t index) : diary_(diary), index_(index) {}
        void process(uint32_t, uint32_t) override { write("run"); }
        void reset() override { write("reset "); }
        void copy(const Voice&) override { write("copy "); }
        void gate(int32_t state, float value, float) override {
            write("gate" + std::to_string(state) + "/" + std::to_string(static_cast<int>(value)) +
                  " ");
        }
        void parameterChanged(uint32_t index) override {
            write(std::string(parameters[index].shortName) + " ");
        }

    private:
        void write(const std::string& text) { diary_.entries[index_] += text; }
        Diary& diary_;
        size_t index_;
    };

    std::unique_ptr<Voice> constructVoice() override {
        entries.emplace_back();
        return std::make_unique<Writer>(*this, entries.size() - 1);
    }
};

TEST(SimpleAudioObject, tellsEachVoiceWhatChangedBeforeItRuns) {
    ModuleTree tree(std::make_unique<TwoVoices>());
    auto& diary = tree.add(std::make_unique<Diary>());
    tree.engage();
    tree.render();
    EXPECT_EQ(diary.read(0), "reset A B run");
    EXPECT_EQ(diary.read(1), "reset A B run");

    diary.handleGateValues(1, 0, 5.0f, 0.0f, tree.globals);
    diary.handleGateValues(1, 1, 7.0f, 0.0f, tree.globals);  // the last one counts
    diary.handleGateValues(2, 1, 7.0f, 0.0f, tree.globals);  // no such voice
    diary.getParameterMemory()[1] = 0.5f;
    tree.render();
    EXPECT_EQ(diary.read(0), "B run");
    EXPECT_EQ(diary.read(1), "gate1/7 B run");

    diary.reset();
    tree.render();
    EXPECT_EQ(diary.read(0), "reset run");
}

}  // namespace AM_SimpleAudioObject_test
