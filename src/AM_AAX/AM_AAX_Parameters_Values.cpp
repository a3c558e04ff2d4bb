// What an AAX host and an editor ask about parameters, and set.
#include "AM_AAX/AM_AAX_Parameters.h"
#include "AM_Files/AM_String.h"

#include <algorithm>
#include <cmath>

int32_t AM_AAX_Parameters::GetNumberOfParameters() const {
    return instance_ ? instance_->parameters.getCount() : 0;
}

AAX_Result AM_AAX_Parameters::GetParameterInfo(int32_t index, AAX_SParameterInfo& info) const {
    if (index < 0 || index >= GetNumberOfParameters())
        return AAX_ERROR_INVALID_ARGUMENT;
    info = instance_->parameters.get(index).description;
    return AAX_SUCCESS;
}

AAX_Result AM_AAX_Parameters::GetParameterNormalizedValue(AAX_CParamID id,
                                                          double& normalized) const {
    return serve(id, [&](const Parameter& parameter) {
        normalized = instance_->parameters.getValueInEngine(parameter);
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::UpdateParameterNormalizedValue(AAX_CParamID id, double normalized) {
    const AM_STD::AudioThreadScope traceThroughRing;
    return serve(id, [&](Parameter& parameter) {
        if (!std::isfinite(normalized))
            return AAX_ERROR_INVALID_ARGUMENT;
        const bool isNews =
            instance_->parameters.update(parameter, std::clamp(normalized, 0.0, 1.0));
        if (!parameter.info)
            bypassChanged_ = true;
        else if (isNews)
            changedSinceChunk_ = true;
        ++numChanges_;
        return AAX_SUCCESS;
    });
}

// ---- texts -------------------------------------------------------------------------------------

AAX_Result AM_AAX_Parameters::GetParameterStringFromValue(AAX_CParamID id, double normalized,
                                                          char* text,
                                                          uint32_t maximumLength) const {
    return serve(id, [&](const Parameter& parameter) {
        if (!text || !std::isfinite(normalized))
            return AAX_ERROR_INVALID_ARGUMENT;
        AM_STD::copyText(instance_->parameters.getText(parameter, std::clamp(normalized, 0.0, 1.0)),
                         text, size_t{maximumLength} + 1);
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::GetParameterValueString(AAX_CParamID id, char* text,
                                                      uint32_t maximumLength) const {
    double normalized = 0.0;
    GetParameterNormalizedValue(id, normalized);
    return GetParameterStringFromValue(id, normalized, text, maximumLength);
}

AAX_Result AM_AAX_Parameters::GetParameterValueFromString(AAX_CParamID id, const char* text,
                                                          double& normalized) const {
    return serve(id, [&](const Parameter& parameter) {
        const auto parsed = instance_->parameters.parseText(parameter, text ? text : "");
        normalized = parsed.value_or(normalized);
        return parsed ? AAX_SUCCESS : AAX_ERROR_INVALID_ARGUMENT;
    });
}

// ---- the editor's edits, on their way to the host ----------------------------------------------

AAX_Result AM_AAX_Parameters::SetParameterNormalizedValue(AAX_CParamID id, double normalized) {
    return serve(id, [&](const Parameter&) {
        return instance_->controller.PostSetValueRequest(id, normalized);
    });
}

AAX_Result AM_AAX_Parameters::TouchParameter(AAX_CParamID id) {
    return serve(id, [&](const Parameter&) { return instance_->controller.PostTouchRequest(id); });
}

AAX_Result AM_AAX_Parameters::ReleaseParameter(AAX_CParamID id) {
    return serve(id,
                 [&](const Parameter&) { return instance_->controller.PostReleaseRequest(id); });
}
