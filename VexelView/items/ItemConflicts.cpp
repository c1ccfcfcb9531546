#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "foundation/settings/xIni.h"

TPin* TItem3DCollection::FindSleeveIntersectionObject() const {
    auto* const anatomy = dynamic_cast<TPin*>(FindItem("Anatomy"));
    auto* const antagonist = dynamic_cast<TPin*>(FindItem("Antagonist"));
    if (anatomy && (anatomy->IsVisible() || !antagonist || !antagonist->IsVisible())) return anatomy;
    if (antagonist) return antagonist;
    // A prosthesis that was scanned twice.
    auto* const upper = dynamic_cast<TPin*>(FindItem("Upper jaw"));
    auto* const lower = dynamic_cast<TPin*>(FindItem("Lower jaw"));
    return upper && (!lower || Host().IsMaxillaOrientation()) ? upper : lower;
}

bool TItem3DCollection::CheckIfSleevesAreAssigned() const {
    const std::vector<TPin*> pins = Live<TPin>();
    return std::none_of(pins.begin(), pins.end(),
                        [](const TPin* pin) { return pin->getSleeveName().contains("unassign", Qt::CaseInsensitive); });
}

bool TItem3DCollection::CheckIfSleevesAreManuallyChanged() const {
    const std::vector<TImplant*> implants = Live<TImplant>();
    return std::any_of(implants.begin(), implants.end(), [](const TImplant* i) { return i->SleeveChange() != 0; });
}

void TItem3DCollection::CheckPlan(PlannerHost& host, const TPin* moved) {
    if (auto* const plan = dynamic_cast<TItem3DCollection*>(host.Items3D())) {
        plan->CheckForImplantCollisions(moved, false);
    }
}

void TItem3DCollection::CheckForImplantCollisions(const TPin*, bool redraw, Check check) {
    std::vector<TPin*> pins = Live<TPin>();
    std::erase_if(pins, [](const TPin* pin) { return pin->GetSubType() == _STL_OBJECT; });
    const std::vector<TNerve*> nerves = Live<TNerve>();
    const auto colours = [&] {
        std::vector<QRgb> all;
        for (const TPin* const pin : pins) all.push_back(pin->GetColor().rgb());
        for (const TNerve* const nerve : nerves) all.push_back(nerve->GetColor().rgb());
        return all;
    };
    const std::vector<QRgb> before = colours();
    if (check == Check::Afresh) m_reported.clear();
    for (TPin* const pin : pins) pin->ResetCollisionColors();
    for (TNerve* const nerve : nerves) nerve->SetInCollision(false);

    std::set<std::pair<const TObject3D*, const TObject3D*>> conflicts;
    TPin* const obstacle = FindSleeveIntersectionObject();
    const bool warnOfNerves = ReadIntegerSetting("Implant", "Enable_Nerve_Warning", 1) == 1;
    for (std::size_t i = 0; i < pins.size(); ++i) {
        if (obstacle && pins[i]->CheckCollision(*obstacle)) conflicts.insert({pins[i], obstacle});
        for (TNerve* const nerve : nerves) {
            if (warnOfNerves && pins[i]->CheckObjectCollision(*nerve)) conflicts.insert({pins[i], nerve});
        }
        for (std::size_t k = i + 1; k < pins.size(); ++k) {
            if (pins[i]->CheckCollision(*pins[k])) conflicts.insert({pins[i], pins[k]});
        }
    }
    for (TPin* const pin : pins) pin->MarkSleeveChange();
    const QStringList outdated = guideplan::MarkOutdated(*this);
    if (redraw && (before != colours() || outdated != m_outdated)) Host().Draw();
    if (check == Check::Silent || ReadIntegerSetting("Implant", "Show_Collision_Message", 1) != 1) return;

    // Said once: an item is named again only when it gets into another conflict.
    QStringList lines;
    for (const TPin* const pin : pins) {
        const bool news = std::any_of(conflicts.begin(), conflicts.end(), [&](const auto& pair) {
            return (pair.first == pin || pair.second == pin) && !m_reported.contains(pair);
        });
        if (!news) continue;
        lines << pin->GetName() + " - " + (pin->GetType() == _PIN_OBJECT ? tr("Pin") : tr("Implant"))
              << pin->GetCollisionStatus() << " ";
    }
    if (outdated != m_outdated) lines << outdated;
    m_outdated = outdated;
    m_reported = std::move(conflicts);
    if (!lines.isEmpty()) {
        m_warned = true;
        Host().ShowWarning(lines.join('\n'));
    } else if (m_reported.empty() && outdated.isEmpty() && std::exchange(m_warned, false)) {
        Host().ShowWarning({});
    }
}
