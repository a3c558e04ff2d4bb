// What hosts are told about the parameters.
#include "AM_CLAP/AM_CLAP_Params.h"

#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <gtest/gtest.h>
#include <set>

namespace AM_CLAP_Params_test {

std::set<double> listStepsIn(const char* hostName) {
    Vantor1_AudioMan engine(pluginCode("Xk_1"));
    engine.host().setHostName(hostName);
    engine.engage();
    const AM_CLAP_Params parameters(engine);
    std::set<double> steps;
    Clap::ParameterInfo info;
    for (uint32_t index = 0; parameters.getInfo(index, &info); ++index) {
        if ((info.flags & Clap::Stepped) != 0)
            steps.insert(info.maximum - info.minimum);
    }
    return steps;
}

// It would record octave 2 and play octave 1.
TEST(Params, HaveSwitchesButNoStepsInQtractor) {
    EXPECT_EQ(listStepsIn("qtractorClapPlugin"), std::set<double>{1.0});
    EXPECT_GT(listStepsIn("Vantor Test").size(), 1u);
}

}  // namespace AM_CLAP_Params_test
