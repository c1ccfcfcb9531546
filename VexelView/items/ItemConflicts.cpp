/*
 * Finds what the pins, implants and nerves of a plan run into, and tells the user about it. A
 * check resets the collision marks, tests the live items against each other and against one
 * scanned surface, and collects the hits as pairs of pointers. Those pairs are compared with the
 * ones of the last reported check, so that the warning names only what is new and goes away when
 * its causes do.
 */
#include <algorithm>
#include <iterator>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/WhatIsChecked.h"
#include "VexelView/views/ViewHost.h"
#include "foundation/settings/xIni.h"

// The anatomy wins when it is visible, and also when neither surface is. A hidden anatomy gives
// way only to a visible antagonist. The result is null when none of the four names is found.
TSurface* TItem3DCollection::FindSleeveIntersectionObject() const {
    auto* const anatomy = dynamic_cast<TSurface*>(FindItem("Anatomy"));
    auto* const antagonist = dynamic_cast<TSurface*>(FindItem("Antagonist"));
    if (anatomy && (anatomy->IsVisible() || !antagonist || !antagonist->IsVisible())) return anatomy;
    if (antagonist) return antagonist;
    // A prosthesis that was scanned twice.
    auto* const upper = dynamic_cast<TSurface*>(FindItem("Upper jaw"));
    auto* const lower = dynamic_cast<TSurface*>(FindItem("Lower jaw"));
    // With both jaws present the orientation decides; with one, that one is taken whatever the
    // orientation.
    return upper && (!lower || Host().IsMaxillaOrientation()) ? upper : lower;
}

std::vector<TPin*> TItem3DCollection::WithoutSleeve() const {
    std::vector<TPin*> pins = Live<TPin>();
    std::erase_if(pins,
                  [](const TPin* pin) { return !pin->GetPolyObjectVTK() || !pin->IsVisible() || pin->HasSleeve(); });
    return pins;
}

bool TItem3DCollection::CheckIfSleevesAreManuallyChanged() const {
    const std::vector<TImplant*> implants = Live<TImplant>();
    return std::any_of(implants.begin(), implants.end(), [](const TImplant* i) { return i->SleeveChange() != 0; });
}

void TItem3DCollection::CheckPlan(PlannerHost& host) {
    if (host.Items3D()) host.Items3D()->CheckConflicts();
}

QString WhatIsChecked(bool nerves) {
    return nerves ? TItem3DCollection::tr(
                        "Checked for collisions: implants, pins, nerves and sleeves. Not checked: roots and bone.")
                  : TItem3DCollection::tr(
                        "Checked for collisions: implants, pins and sleeves. Not checked: nerves, roots and bone.");
}

// Checks the whole plan, whichever pin is passed.
void TItem3DCollection::CheckForImplantCollisions(const TPin*, bool redraw, Check check) {
    const std::vector<TPin*> pins = Live<TPin>();
    const std::vector<TNerve*> nerves = Live<TNerve>();
    const auto colours = [&] {
        std::vector<QRgb> all;
        for (const TPin* const pin : pins) all.push_back(pin->GetColor().rgb());
        for (const TNerve* const nerve : nerves) all.push_back(nerve->GetColor().rgb());
        return all;
    };
    // Must be taken before the marks are reset. Comparing it with the colours at the end tells
    // whether the views need drawing.
    const std::vector<QRgb> before = colours();
    // With nothing reported yet, conflicts that were already known count as new and are named
    // again.
    if (check == Check::Afresh) m_reported.clear();
    for (TPin* const pin : pins) pin->ResetCollisionColors();
    for (TNerve* const nerve : nerves) nerve->SetInCollision(false);

    // A pair with null stands for a pin with an unchecked nerve or missing sleeve sizes, and a pin
    // paired with itself for one that is outside.
    Conflicts conflicts;
    const TSurface* const obstacle = FindSleeveIntersectionObject();
    const bool warnOfNerves = ReadIntegerSetting("Implant", "Enable_Nerve_Warning", 1) == 1;
    for (std::size_t i = 0; i < pins.size(); ++i) {
        if (obstacle && pins[i]->CheckCollision(*obstacle)) conflicts.insert({pins[i], obstacle});
        for (TNerve* const nerve : nerves) {
            if (warnOfNerves && pins[i]->CheckObjectCollision(*nerve)) conflicts.insert({pins[i], nerve});
        }
        // Starting after i tests two pins once: of three, these are 0-1, 0-2 and 1-2.
        for (std::size_t k = i + 1; k < pins.size(); ++k) {
            if (pins[i]->CheckCollision(*pins[k])) conflicts.insert({pins[i], pins[k]});
        }
    }
    for (TPin* const pin : pins) {
        pin->MarkSleeveChange();
        const bool shown = pin->GetPolyObjectVTK() && pin->IsVisible();
        pin->SetKnownCanal(shown ? FindKnownCanal(*pin) : KnownCanal::Confirmed);
        if (!pin->IsNerveChecked() || pin->LacksSleeveSizes()) conflicts.insert({pin, nullptr});
        if (pin->CheckOutside()) conflicts.insert({pin, pin});
    }
    const bool shows = ReadIntegerSetting("Implant", "Show_Collision_Message", 1) == 1;
    QStringList others = sources::MarkOutdated(*this);
    // Switching messages off drops conflicts and outdated sources, but misplaced nerves are still
    // added below. The collision marks have been set by then and stay.
    if (!shows) others.clear(), conflicts.clear();
    others += FindMisplacedNerves();
    if (redraw && (before != colours() || others != m_others)) Host().Draw();
    // A silent check leaves m_reported and m_others alone, so the next one that speaks still finds
    // its results new.
    if (check == Check::Silent) return;

    // Said once: an item is named again only when it gets into another conflict.
    Conflicts news;
    // Needs both sets in sorted order. If A-B was reported and A-C joins it, only A-C is news, so
    // the lines name A and C but not B.
    std::ranges::set_difference(conflicts, m_reported, std::inserter(news, news.end()));
    m_reported = std::move(conflicts);
    QStringList lines;
    for (const TPin* const pin : pins) {
        if (std::ranges::none_of(news, [pin](const auto& pair) { return pair.first == pin || pair.second == pin; }))
            continue;
        lines << pin->GetName() + " - " + (pin->GetType() == _PIN_OBJECT ? tr("Pin") : tr("Implant"))
              << pin->GetCollisionStatus() << " ";
    }
    if (others != m_others) lines << others;
    // Has to be worked out before m_others is replaced in the next line.
    const bool told = !m_shown.empty() || !m_others.isEmpty();
    m_others = others;
    if (!lines.isEmpty()) {
        m_shown = std::move(news);
        Host().ShowWarning(lines.join('\n'));
    } else if (told && others.isEmpty() &&
               std::ranges::none_of(m_shown, [this](const auto& pair) { return m_reported.contains(pair); })) {
        // Reached only when no pair of the last message still holds and no other notice is left.
        // The empty text then takes the warning away.
        m_shown.clear();
        Host().ShowWarning({});
    }
}
