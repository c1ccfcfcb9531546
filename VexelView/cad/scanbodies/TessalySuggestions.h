#pragma once

#include <functional>

#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/params/declare.h"

/// Steps through the implants that a coded healing abutment can stand for.
class xMarkerTessalyRegistrationParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(CurrentLibraryCandidates, "1/20: Candidates", 0)
    PARAM_BUTTON(PrevLibraryCandidates, tr("Previous Library"), 1)
    PARAM_BUTTON(NextLibraryCandidates, tr("Next Library"), 1)
    PARAM_LABEL(CurrentLibraryCandidate, "1/20: Candidate", 2)
    PARAM_BUTTON(PrevLibraryCandidate, tr("Previous Suggestion"), 3)
    PARAM_BUTTON(NextLibraryCandidate, tr("Next Suggestion"), 3)
    PARAM_BUTTON(Accept, tr("Accept Suggestion"), 4)

public:
    xMarkerTessalyRegistrationParams();
    /// Those with the same abutment make a group. `current`: the one that is chosen now.
    void Show(const std::vector<ScanBodies::ImplantPtr>& implants, const xImplantLibraryEntry& current);

    std::function<void(const ScanBodies::ImplantPtr& implant)> OnSuggestionSelected;
    std::function<void()> OnSuggestionAccepted;

private:
    struct Group {
        std::vector<ScanBodies::ImplantPtr> implants;
        std::size_t current = 0;
    };
    void Choose(std::size_t group, std::size_t implant);

    std::vector<ScanBodies::ImplantPtr> m_implants;
    std::vector<Group> m_groups;
    std::size_t m_group = 0;
};
