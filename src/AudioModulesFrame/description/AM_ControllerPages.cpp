/*
 * Appends sections to a page of knobs and keeps the parameter total, in which empty slots count
 * too; passing the maximum just leaves a trace.
 */
#include "AudioModulesFrame/description/AM_ControllerPages.h"

#include "AM_STD/AM_Trace.h"

void AM_ControllerLayoutPage::addSection(const AM_ControllerLayoutPageSection& section) {
    sections_.push_back(section);
    parameterCount_ += static_cast<int>(section.parameters.size());
    if (parameterCount_ > maximum)
        AM_STD::trace(
            "Warning!!! AM_ControllerLayoutPage::addSection: More parameters set than expected! "
            "Count=%d, Max=%d",
            parameterCount_, maximum);
}
