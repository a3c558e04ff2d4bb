// Scripts come inside downloaded presets: whatever they hold, loading ends, soon and unharmed.
#include "AudioModulesFrame/parameters/AM_PScript_Objects.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"
#include "AudioModulesFrame/stock/AM_GridCircuit.h"
#include "support/ModuleInstance.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <string>
#include <string_view>

namespace AM_ScriptFuzz_test {

// Writes scripts that mostly compile, with anything in between now and then.
class ScriptWriter {
public:
    // The same seed gives the same scripts, so a failure can be repeated.
    explicit ScriptWriter(uint32_t seed) : random_(seed) {}

    std::string write() {
        // Declares the variables that the statements below use.
        text_ = "int i; float x; int k[4]; float z[300] = {1, 2.5};";
        // Only about a third of the scripts define f, yet any of them may call it, so calls to an
        // unknown function occur as well.
        if (draw(3) == 0) {
            text_ += "float f(float x, int n) ";
            writeStatement(3);
        }
        for (size_t count = draw(8); count > 0; --count)
            writeStatement(4);
        // No end mark is added: the compiler also has to stop where the text ends.
        return text_;
    }

private:
    // From 0 to choices - 1; choices must not be 0. A plain remainder keeps the scripts the same
    // with every standard library, which the library's distributions would not.
    size_t draw(size_t choices) { return random_() % choices; }
    template <size_t size>
    void pick(const std::string_view (&choices)[size]) {
        text_ += choices[draw(size)];
    }

    void writeNoise() {
        constexpr std::string_view noise[] = {
            "(",     ")",  "{",     "}",     "[",  "]",     ";",      ",",      ".",
            "=",     "++", "!",     "//",    "/*", "*/",    "?",      "?>",     "\"",
            "\n",    "\r", "\x01",  "\xFF",  "$_", "if",    "else",   "break",  "return",
            "const", "0",  "float", "int a", "k",  "1.2.3", "string", "int f()"};
        // One call in 60 adds a piece. This is asked at each statement and each expression, so
        // long scripts are more likely to be broken than short ones.
        if (draw(60) == 0)
            pick(noise);
    }

    void writeStatement(int depth) {
        writeNoise();
        // At depth 0 only the assignment is left, which ends the nesting. Above that it has four
        // chances in nine, the other kinds one each.
        switch (depth > 0 ? draw(9) : 8) {
            case 0:
                text_ += "if (";
                writeExpression(2);
                text_ += ") ";
                writeStatement(depth - 1);
                if (draw(2) == 0) {
                    text_ += " else ";
                    writeStatement(depth - 1);
                }
                break;
            case 1:
                // The last form has no end of its own, and bodies may change i, so such loops rely
                // on a break or on the limits of the machine.
                pick({"for (i = 0; i < 9; i++) ", "for (int a = 9; a; a--) ", "for (;;) "});
                writeStatement(depth - 1);
                break;
            case 2:
                text_ += '{';
                for (size_t count = draw(4); count > 0; --count)
                    writeStatement(depth - 1);
                text_ += '}';
                break;
            case 3:
                text_ += "FX_Section.setCell(";
                for (int argument = 0; argument < 5; ++argument) {
                    writeExpression(0);
                    text_ += argument < 4 ? "," : ");";
                }
                break;
            case 4:
                // Written without regard to the place, so also outside a loop or a function, where
                // the compiler must refuse them.
                pick({"break;", "return;", "return x;", "return i * f(x / 2, i);"});
                break;
            default:
                // Nothing keeps i or the contents of k within range, so indices may be negative or
                // far past the end.
                pick({"i", "x", "k[i]", "z[k[i]]", "Global.Parameter[i]", "Core.Swing",
                      "Module[i].Parameter[k[1]]"});
                pick({" = ", " += ", " *= ", " /= "});
                writeExpression(3);
                text_ += ';';
        }
    }

    void writeExpression(int depth) {
        writeNoise();
        // The empty choice is listed three times so that three in seven expressions have no sign
        // in front.
        pick({"", "", "", "-", "!", "++", "--"});
        switch (depth > 0 ? draw(6) : 5) {
            case 0:
                text_ += '(';
                writeExpression(depth - 1);
                text_ += ')';
                break;
            case 1:
                pick({"f(", "max(", "rand("});
                writeExpression(depth - 1);
                text_ += ", ";
                writeExpression(depth - 1);
                text_ += ')';
                break;
            case 2:
                pick({"k[", "z[", "Global.Parameter["});
                writeExpression(depth - 1);
                text_ += ']';
                break;
            default:
                // Holds the largest int and a float far beyond it, so that sums, shifts and
                // conversions overflow.
                pick({"i", "x", "x++", "k[i--]", "0", "2147483647", ".5", "99999999999999.0",
                      "Global.numParameters", "Module[i].active", "Global.Parameter[i].max"});
        }
        // Here depth can fall below 0, which the switch treats like 0. From then on it is this
        // even chance, not the depth, that ends the chain of operators.
        if (draw(2) == 0) {
            pick({" + ", " - ", " * ", " / ", " << ", " >> ", " < ", " == ", " = "});
            writeExpression(depth - 1);
        }
    }

    std::mt19937 random_;
    std::string text_;
};

// SCRIPT_FUZZ_ROUNDS=1000000 digs deeper.
TEST(ScriptFuzz, endsUnharmed) {
    // Set up once for all rounds: what one script changes in it is still there for the next.
    ModuleInstance instance([](AM_AudioMan& owner) {
        auto* const grid = new AM_GridCircuit(&owner);
        owner.addModule(grid);
        grid->add(new AM_AudioObject(&owner, "A: Effect A"));
        grid->add(new AM_AudioObject(&owner, "B: Effect B"));
    });
    const char* const rounds = std::getenv("SCRIPT_FUZZ_ROUNDS");
    ScriptWriter writer(1);
    // Without the variable there are 1000 rounds; text that is not a number counts as 0.
    for (int round = rounds ? std::atoi(rounds) : 1000; round > 0; --round) {
        // New in each round, so that no variable or function of an earlier script remains.
        ParamKeyWords keyWords(*instance.getParaMan());
        AM_MachineCompiler machine(keyWords);
        const std::string text = writer.write();
        const int32_t length = machine.run(text, 1);
        // Whether the script compiled does not matter, but the count of characters read must stay
        // within the text, as the preset's reader goes on from there. A failure prints the script
        // and ends the test.
        ASSERT_GE(length, 0) << text;
        ASSERT_LE(length, static_cast<int32_t>(text.size())) << text;
    }
}

}  // namespace AM_ScriptFuzz_test
