/*
 * Derives from teeth, margins and implants which teeth are stumps, which get a die, and how much
 * gap an analog has.
 */
#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

#include <algorithm>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

float TAnalogLibraryEntryParams::GetGap() const {
    constexpr std::array Steps{0.f,     0.05587f, 0.1208f,  0.1963f,  0.2416f, 0.26274f,
                               0.2869f, 0.30955f, 0.33673f, 0.35636f, 0.3775f};
    // A negative Offset selects XYOffset. Otherwise it is an index that stops at the last step: 2
    // gives 0.1208, 15 gives 0.3775.
    return Offset < 0 ? XYOffset : Steps[std::min<std::size_t>(Offset, Steps.size() - 1)];
}

std::vector<int> ModelBuilderDesign::Stumps() const {
    std::vector<int> stumps;
    for (const auto& [number, tooth] : teeth)
        if (const auto line = margins.find(number);
            line != margins.end() && line->second.IsDefined() && !implants.Registered(number))
            stumps.push_back(number);
    return stumps;
}

bool ModelBuilderDesign::GetsDie(int tooth) const {
    return !std::ranges::count(withoutDie, tooth);
}

TAnalogLibraryEntryParams ModelBuilderDesign::AnalogOf(int tooth) const {
    TAnalogLibraryEntryParams params = analogs.Of(tooth);
    const xMarkerRegistration* const found = implants.Registered(tooth);
    const bool hasSteps = found && found->implant && found->implant->analogOffsetList;
    // Without a list of offsets the -1 makes GetGap fall back on XYOffset; with one, a negative
    // setting is raised to the first step.
    params.Offset = hasSteps ? std::max(params.Offset, 0) : -1;
    return params;
}
