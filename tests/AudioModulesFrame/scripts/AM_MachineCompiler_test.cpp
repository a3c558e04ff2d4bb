// Scripts as a preset's author writes them: what they calculate, and what stops them.
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"

#include "support/TraceText.h"

#include <gtest/gtest.h>
#include <string>

namespace AM_MachineCompiler_test {

// Offers the objects "Knob.Value" and "Knob@.Value", and the method "Knob.move".
class TestKeyWords : public KeyWordMan {
public:
    // An index in brackets reaches the path as @, so Knob[2].Value asks for Knob@.Value and the 2
    // arrives in indices[0]. Both paths share one accessor, since Knob.Value without brackets must
    // reach cell 0. For another path the null makes the compiler report code -68.
    AMM_ObjectProperty* findObject(std::string_view path) override {
        if (path != "Knob.Value" && path != "Knob@.Value")
            return nullptr;
        return addAccessor(std::make_unique<Knob>(values));
    }
    AMM_ObjectMethod* findObjectFunction(std::string_view path) override {
        return path == "Knob.move" ? addAccessor(std::make_unique<Move>(values)) : nullptr;
    }

    // Every accessor refers to this one array, so a test can compare what the scripts wrote. The
    // index is used as it comes: scripts here must stay within 0 to 3.
    std::array<float, 4> values{};

private:
    struct Knob : AMM_ObjectProperty {
        explicit Knob(std::array<float, 4>& values_) : values(values_) {}
        float getFloat() override { return values[indices[0]]; }
        void setFloat(float value) override { values[indices[0]] = value; }
        std::array<float, 4>& values;
    };
    struct Move : AMM_ObjectMethod {
        // call() reads an int, a float and an int, so the 7 in Knob.move(1, 7, list) has to arrive
        // as 7.0.
        explicit Move(std::array<float, 4>& values_) : AMM_ObjectMethod("IIFi"), values(values_) {}
        int32_t call() override {
            values[arguments[0].intValue] = arguments[1].floatValue;
            return arguments[2].intValue;
        }
        std::array<float, 4>& values;
    };
};

class Script : public testing::Test {
protected:
    // The script's trace.
    std::string run(const std::string& text) {
        TraceText trace;
        // The result must be above 0 even when the script fails, since tests of errors and limits
        // come through here too. The machine stays the same within a test, so variables and
        // functions live on from one run to the next.
        EXPECT_GT(machine.run(text + "?>", 1), 0);
        return trace.take();
    }
    // The variable's number is an index into the array of its own type. A name that is not found
    // gives -999, which none of the scripts leaves as a result.
    float get(std::string_view name) {
        const ScriptVariable* const variable = machine.scope.findVariable(name);
        if (!variable)
            return -999.0f;
        return variable->isInteger() ? static_cast<float>(machine.scope.intValues[variable->number])
                                     : machine.scope.floatValues[variable->number];
    }

    // Declared before the machine, which is built from it.
    TestKeyWords keyWords;
    AM_MachineCompiler machine{keyWords};
};

// Each script leaves its result in x, a float, or i, an int.
TEST_F(Script, calculates) {
    // Not all of this is as in C. In x = a = b = c only x takes the 3 while a keeps 1.0, so x ends
    // as 3 + 1 * 10 = 13. Reading k[7], past the end of k, adds 0. In -b++ * 2 the old b counts:
    // -3 * 2 = -6, and the new b of 4 makes it -2.
    const std::pair<const char*, float> floats[] = {
        {"x = 1.0 + 2 * 3 - 4 / 2.0;", 5},
        {"x = (1.5 + 2) * -2.0;", -7},
        {"x = 2.0 * (1 + 2);", 6},
        {"x = 7 / 2;", 3},
        {"x = !2.5;", 1},
        {"x = 1; x += 2; x *= 3; x -= 1; x /= 4;", 2},
        {"x = 1.0 + 4 > 3 == 1;", 1},
        {"float b = 3; x = -b++ * 2; x += b;", -2},
        {"int k[3] = {4, 5}; k[2] = k[0] + k[1]; int n = 1; x = k[n + 1] + k[7];", 9},
        {"int n = 0; x = n++; x += n * 10;", 10},
        {"float a = 1.0, b = 2; const float c = 3; x = a = b = c; x += a * 10;", 13},
        {"x = max(sin(0.0), min(3.0, pow(2.0, 1 + 1)));", 3},
        {"x = .5f + 1.; /* x = 3;\n */ // x = 4;\n", 1.5f},
    };
    for (const auto& [text, expected] : floats) {
        TestKeyWords words;
        AM_MachineCompiler compiler(words);
        // x stands outside the braces so that it is still there after the block, and as the first
        // float it sits in floatValues[0].
        compiler.run("float x; { " + std::string(text) + " } ?>", 1);
        EXPECT_FLOAT_EQ(compiler.scope.floatValues[0], expected) << text;
    }
}

TEST_F(Script, branches) {
    run("float x; int i; int a; int b; int c;");
    run("for (i = 0; i < 3; i++) x += 1.5;");
    EXPECT_EQ(get("x"), 4.5f);

    // Needs the i of 3 that the loop above left behind. The first branch sets it to 0, so the
    // second if takes its else.
    run("if (i == 3) { i = 0; a = 1; } else a = 2; if (i) b = 1; else b = 2;");
    EXPECT_EQ(get("a"), 1);
    EXPECT_EQ(get("b"), 2);

    // Each break must leave just its own loop. The inner loop ends with c at 1 for k = 0, at 3 for
    // k = 1 and at 5 for k = 2, where the outer loop stops too; a round with k = 3 would have made
    // it 7.
    run("for (int k = 0; k < 4; k++) {"
        "  for (;;) { c++; if (c > 2 * k) break; }"
        "  if (k == 2) break;"
        "}");
    EXPECT_EQ(get("c"), 5);
    EXPECT_EQ(machine.scope.findVariable("k"), nullptr);
}

TEST_F(Script, definesFunctions) {
    // f calls itself with x going 0.5, 1, 2, 4 until n is 0, so y becomes 10.0 * 4.
    run("float x = 3; float f(float x, int n) { if (n < 1) return x; else return f(x * 2, n - 1); }"
        "float y = 10.0 * f(0.5, 3);");
    EXPECT_EQ(get("y"), 40);
    EXPECT_EQ(get("x"), 3) << "a parameter gives its variable back";

    // A later script of the preset; the result has the type of the function.
    run("int g(float v) return v * 2.0 + f(1.0, 1); int z = 100 - g(1.25);");
    // g(1.25) calculates 2.5 + 2 = 4.5 and returns it as the int 4, hence 96. Had it stayed a
    // float, 95.5 would have been cut to 95.
    EXPECT_EQ(get("z"), 96);
    run("float h(int n) { return 1 * (n + 1); } float w = h(4);");
    EXPECT_EQ(get("w"), 5);
}

TEST_F(Script, reachesObjects) {
    run("int list[2]; int r; int n = 2; Knob[n].Value = 0.5; Knob.Value = Knob[1 + 1].Value * 3;");
    EXPECT_EQ(keyWords.values, (std::array<float, 4>{1.5f, 0, 0.5f, 0}));
    // The ++ has to read cell 3 through getFloat() and write it back through setFloat(), from 0 to
    // 1.
    run("Knob[n + 1].Value++; r = 1 + Knob.move(1, 7, list);");
    EXPECT_EQ(keyWords.values, (std::array<float, 4>{1.5f, 7, 0.5f, 1}));
    EXPECT_EQ(get("r"), 1);
}

TEST_F(Script, tellsErrors) {
    const std::string longName(32, 'n');
    // All of these run where an int i exists already, so "float i;" fails as a second i. A break
    // outside a loop has two codes: -62 on its own, -73 inside a block.
    const std::pair<std::string, int> cases[] = {
        {"float i;", -3},
        {"float a[0];", -13},
        {"const a;", -14},
        {"string a;", -15},
        {"float a[70000];", -15},
        {"i = 3 (4);", -21},
        {"int k[2]; i = k;", -23},
        {"i = 3);", -24},
        {"i = Knob.;", -26},
        {"3++;", -29},
        {"+ 3;", -30},
        {"i = 1, 2;", -39},
        {"i = int;", -44},
        {"i = if;", -45},
        {"{ i = 1;", -50},
        {"float a[3;", -51},
        {"float a b;", -52},
        {"int k[3] = {1, 2, 3, 4};", -53},
        {"if i;", -56},
        {"else i = 2;", -58},
        {"i = i ! 2;", -59},
        {"for (;; i = 1" + std::string(60, ' ') + ") break;", -60},
        {"for (;;) break", -61},
        {"break;", -62},
        {"{ break; }", -73},
        {"i = nothing(1);", -63},
        {"i = max(1);", -67},
        {"i = max(1, 2, 3);", -67},
        {"i = Knob.Colour;", -68},
        {"int a() return 1; int b() return 2;", -70},
        {"int a(3) return 1;", -71},
        {"int sin(int a) return 1;", -72},
        {"return 3;", -74},
        {"int " + longName + ";", -4},
        {"int a(int a, int b, int c, int d, int e, int f, int g, int h) return 1;", -7},
        {"i = 1.2.3;", -8},
        {"i = unknown;", -1},
    };
    for (const auto& [text, code] : cases) {
        AM_MachineCompiler compiler(keyWords);
        compiler.run("int i = 5; ?>", 1);
        // Created after the first run, so that only the trace of the faulty script is read.
        TraceText reader;
        compiler.run("i = 1;\n" + text + "?>", 1);
        const std::string trace = reader.take();
        // The line break belongs to the search: without it, code -7 would also be found in -70.
        EXPECT_NE(trace.find("Error in Line 2: Code " + std::to_string(code) + "\n"), trace.npos)
            << text << "\n"
            << trace;
        EXPECT_EQ(compiler.scope.intValues[0], 5) << "nothing of it runs: " << text;
        // A fault inside an open block, as in "{ i = 1;", must still bring the scope back to the
        // outermost level.
        EXPECT_EQ(compiler.scope.getDepth(), 0u);
    }
    // f is complete before the stray + fails the script. The next script can define it anew only
    // if it was taken back.
    run("int f(int n) return n; +");
    run("int f(int n) return n + 1; int i = f(1);");
    EXPECT_EQ(get("i"), 2) << "what failed leaves no function behind";
}

TEST_F(Script, keepsItsLimits) {
    const auto repeat = [](std::string_view text, int times) {
        std::string result;
        for (; times > 0; --times)
            result += text;
        return result;
    };
    // This also declares the i that the scripts below use. 125 additions pass and 127 fail, so the
    // limit lies in between.
    EXPECT_NE(run("int i = 1" + repeat("+1", 125) + ";").find("finished"), std::string::npos);
    EXPECT_NE(run("i = 1" + repeat("+1", 127) + ";").find("Code -34"), std::string::npos);
    // Nested parentheses and nested blocks end with the same code, long before all 300 are open.
    EXPECT_NE(run("i = " + repeat("(", 300) + "1").find("Code -5"), std::string::npos);
    EXPECT_NE(run(repeat("{", 300)).find("Code -5"), std::string::npos);
    EXPECT_NE(run(repeat("i=1;", 11000)).find("Code -6"), std::string::npos);

    EXPECT_NE(run("for (;;) ;").find("100000 backward jumps"), std::string::npos);
    EXPECT_NE(run("for (;;) i++;").find("stopped machine"), std::string::npos);
    // If the limit merely refused the deepest call and went on, two calls in each f would grow to
    // a tree of about 2^64 calls. It has to end the whole script.
    EXPECT_NE(run("float f(float x) return f(x) + f(x); f(1);").find("64 nested calls"),
              std::string::npos);
    run("i = 3;");
    EXPECT_EQ(get("i"), 3) << "the next script runs again";
}

// The reader of the preset goes on behind the script.
TEST_F(Script, knowsWhereItEnds) {
    EXPECT_EQ(machine.run("?>x=1", 1), 2);
    // The result counts the characters read, end mark included. A line comment does not hide the
    // mark, so reading stops after 16.
    EXPECT_EQ(machine.run("int i; // i = ?> x", 1), 16);
    // A block comment does hide it: the first ?> is skipped and the count runs to the second, at
    // 24.
    EXPECT_EQ(machine.run("int k; /* ?> */ k = 2;?>", 1), 24);
    EXPECT_EQ(get("k"), 2);
}

}  // namespace AM_MachineCompiler_test
