// The windows of menus and dialogs on a fake display, with a clock that the test sets.
#pragma once

#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/prompts/AM_WindowPrompter.h"
#include "support/editor/FakeDisplay.h"
#include "support/editor/Picture.h"

#include <gmock/gmock.h>

struct IdleClient : AM_WindowClient {
    bool pressed(vec2, unsigned) override { return false; }
    bool moved(vec2, bool) override { return false; }
    void released(vec2) override {}
    void wheel(vec2, unsigned, int) override {}
    bool key(char32_t, unsigned) override { return false; }
    void exposed() override {}
    void focusChanged(bool) override {}
};

class PromptRig : public testing::Test {
protected:
    PromptRig() { modal.setPrompter(&prompter); }
    ~PromptRig() override { modal.cancelAll(); }

    // The question's answer is in the result once it has one.
    template <typename Question>
    auto& ask(Question question) {
        const auto answer = std::make_shared<std::optional<decltype(question())>>();
        answers_.push_back(answer);
        modal.run([answer, question] { answer->emplace(question()); });
        return *answer;
    }

    FakeWindow& top() const { return *display.windows.back(); }
    std::size_t numOpen() const { return display.windows.size() - 1; }

    void pass(int milliseconds = 16) {
        now_ += std::int64_t{milliseconds} * 1'000'000;
        modal.resume();
    }
    void key(char32_t code, unsigned modifiers = 0) {
        top().client.key(code, modifiers);
        pass();
    }
    void type(const std::u32string& keys) {
        for (const char32_t code : keys)
            key(code);
    }
    void click(vec2 point) {
        top().click(point * scale);
        pass();
    }
    // Into the folder that VANTOR_PICTURES names.
    void show(const std::string& name) const {
        if (const char* folder = std::getenv("VANTOR_PICTURES"))
            writePng(top().pixels(), std::filesystem::path(folder) / (name + ".png"));
    }

    FakeDisplay display;
    IdleClient editorClient;
    std::unique_ptr<AM_Window> editor = display.createChild(1, 1200, 720, editorClient);
    float scale = 1.0f;
    AM_Locale locale;
    AM_Modal modal;
    AM_WindowPrompter prompter{
        {display, modal, locale, [this] { return now_; }},
        [this] { return AM_Prompt::Surroundings{.editor = editor.get(), .scale = scale}; }};

private:
    std::int64_t now_ = 0;
    std::vector<std::shared_ptr<void>> answers_;
};
