/*
 * Lets the user step through the implants that fit a read abutment, grouped by marker. The buttons
 * only report the wanted implant through OnSuggestionSelected. The position, the texts and the
 * enabled buttons change when Show is called with the implant that is then current.
 */
#include "VexelView/cad/scanbodies/TessalySuggestions.h"

xMarkerTessalyRegistrationParams::xMarkerTessalyRegistrationParams() {
    // Changing the group returns to the implant last shown in it. m_groups is indexed before
    // Choose can check, so this relies on Show disabling the button at either end.
    PrevLibraryCandidates.InvokeCallback = [this] { Choose(m_group - 1, m_groups[m_group - 1].current); };
    NextLibraryCandidates.InvokeCallback = [this] { Choose(m_group + 1, m_groups[m_group + 1].current); };
    // At the first implant, 0 - 1 wraps to the largest size_t, which the range check in Choose
    // refuses.
    PrevLibraryCandidate.InvokeCallback = [this] { Choose(m_group, m_groups[m_group].current - 1); };
    NextLibraryCandidate.InvokeCallback = [this] { Choose(m_group, m_groups[m_group].current + 1); };
    Accept.InvokeCallback = [this] {
        if (OnSuggestionAccepted) OnSuggestionAccepted();
    };
}

void xMarkerTessalyRegistrationParams::Choose(std::size_t group, std::size_t implant) {
    if (group < m_groups.size() && implant < m_groups[group].implants.size() && OnSuggestionSelected)
        OnSuggestionSelected(m_groups[group].implants[implant]);
}

void xMarkerTessalyRegistrationParams::Show(const std::vector<ScanBodies::ImplantPtr>& implants,
                                            const xImplantLibraryEntry& current) {
    // The groups are rebuilt only for a different list. With the same pointers in the same order
    // they stay, and each keeps its remembered position.
    if (std::exchange(m_implants, implants) != implants) {
        m_groups.clear();
        for (const auto& implant : implants) {
            const auto same = std::ranges::find_if(m_groups, [&](const Group& group) {
                return group.implants.front()->Mesh(ImplantPart::Marker) == implant->Mesh(ImplantPart::Marker) ||
                       group.implants.front()->Filename(ImplantPart::Marker) == implant->Filename(ImplantPart::Marker);
            });
            (same == m_groups.end() ? *m_groups.insert(same, Group()) : *same).implants.push_back(implant);
        }
    }
    // Entries are compared by value, not by pointer, so `current` may be a copy. If several match,
    // the last one counts.
    for (std::size_t i = 0; i < m_groups.size(); ++i)
        for (std::size_t k = 0; k < m_groups[i].implants.size(); ++k)
            if (*m_groups[i].implants[k] == current) m_group = i, m_groups[i].current = k;
    const Group& group = m_groups[m_group];
    // Positions are counted from 1 for the user: index 0 of 3 reads "1/3: " and the name.
    const auto counted = [](std::size_t at, std::size_t count, const QString& name) {
        return QString("%1/%2: %3").arg(at + 1).arg(count).arg(name);
    };
    SetCurrentLibraryCandidatesText(counted(m_group, m_groups.size(), current.systemName));
    SetPrevLibraryCandidatesEnable(m_group > 0);
    SetNextLibraryCandidatesEnable(m_group + 1 < m_groups.size());
    SetCurrentLibraryCandidateText(counted(group.current, group.implants.size(), current.GetDisplayInformation()));
    SetPrevLibraryCandidateEnable(group.current > 0);
    SetNextLibraryCandidateEnable(group.current + 1 < group.implants.size());
}
