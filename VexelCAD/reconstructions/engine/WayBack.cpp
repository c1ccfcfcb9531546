#include <string_view>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

// What Back takes away, and where it goes until Next asks for it again.

namespace {

std::size_t PrintOf(xPolyData& mesh) {
    const auto hash = [](const auto& values) {
        return std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(values[0])});
    };
    return hash(mesh.Points()) * 31 + hash(mesh.Triangles());
}

}  // namespace

xReconstruction::Prints xReconstruction::PrintOf(const Designs& designs) const {
    Prints prints;
    for (const auto& design : designs) {
        Print& print = prints.emplace_back(Print{m_table.kind->make(design.get()), {}});
        for (const auto& [part, mesh] : design->meshes)
            if (mesh) print.meshes[part] = ::PrintOf(*mesh);
        print.values->meshes.clear();
    }
    return prints;
}

xReconstruction::Prints xReconstruction::PrintOf(const Designs& before, const Designs& after) const {
    Prints prints;
    for (std::size_t i = 0; i < after.size(); ++i) {
        Print& print = prints.emplace_back(Print{m_table.kind->make(after[i].get()), {}});
        print.values->meshes.clear();
        for (const auto& [part, mesh] : after[i]->meshes)
            if (const auto old = before[i]->meshes.find(part);
                mesh && (old == before[i]->meshes.end() || old->second != mesh))
                print.meshes[part] = ::PrintOf(*mesh);
    }
    return prints;
}

void xReconstruction::RememberComputed(const Prints& made) {
    for (const Print& jaw : made)
        for (const auto& [part, print] : jaw.meshes) m_computed.insert(print);
}

bool xReconstruction::IsSame(const Ahead& ahead, const Designs& now) const {
    const auto isSame = [this](const Print& a, const Print& b) {
        return a.meshes == b.meshes && a.values->used == b.values->used &&
               std::ranges::all_of(m_table.kind->fields, [&](const auto& f) { return f.equal(*a.values, *b.values); });
    };
    return ahead.teeth == GetTeethLibraryGUID(*this) && std::ranges::equal(ahead.before, PrintOf(now), isSame);
}

std::optional<xReconstruction::Ahead> xReconstruction::TakeAhead(const WorkflowTable::Way& way) {
    const auto known = std::ranges::find_if(m_ahead, [&](const Ahead& ahead) {
        return ahead.to == way.to && (ahead.choice < 0 || ahead.choice == way.choice);
    });
    if (known == m_ahead.end()) return {};
    Ahead taken = std::move(*known);
    m_ahead.erase(known);
    return taken;
}

void xReconstruction::Return(Ahead ahead) {
    Exchange(ahead.forth);
    m_road.push_back({m_wizardStep, std::move(ahead.forth), nullptr, ahead.choice, std::move(ahead.made),
                      std::exchange(m_ahead, std::move(ahead.further))});
    if (ahead.guest) {
        ahead.guest->Wake();
        m_guests[ahead.to] = std::move(ahead.guest);
    }
    Arrive(ahead.to);
}

/// Values that the user had changed count again, unless the way there has led to others now.
bool xReconstruction::TakeValues(const Difference& forth, const Print& made, Design& design) const {
    std::vector<const DesignKind::Field*> changed;
    for (const std::size_t field : forth.changed) {
        const DesignKind::Field& own = m_table.kind->fields[field];
        if (!made.values) return false;
        if (own.equal(*forth.values, *made.values)) continue;
        if (!own.equal(design, *made.values)) return false;
        changed.push_back(&own);
    }
    const auto values = m_table.kind->make(forth.values.get());
    for (const auto* const field : changed) field->exchange(*values, design);
    return true;
}

/// What the user made of meshes goes into the designs where these have come out as they did then. Tells what doesn't.
QStringList xReconstruction::KeepHandwork(const Ahead& ahead, const Designs& after) const {
    QStringList lost;
    for (std::size_t i = 0; i < after.size(); ++i) {
        Design& design = *after[i];
        const Print made = i < ahead.made.size() ? ahead.made[i] : Print();
        const bool mayKeep = TakeValues(ahead.forth[i], made, design);
        for (const auto& [part, object] : ahead.forth[i].objects) {
            if (!object || (part.second > 0 && !design.teeth.count(part.second))) continue;
            const MeshPtr own = PatientMesh(*object);
            const auto was = made.meshes.find(part);
            const std::size_t print = ::PrintOf(*own);
            if (was == made.meshes.end() ? m_computed.count(print) > 0 : was->second == print) continue;
            const auto is = design.meshes.find(part);
            if (mayKeep && was != made.meshes.end() && is != design.meshes.end() &&
                ::PrintOf(*is->second) == was->second)
                is->second = own;
            else if (!lost.contains(object->GetDisplayText()))
                lost << object->GetDisplayText();
        }
    }
    if (ahead.guest && (!ahead.guest->m_road.empty() || !ahead.guest->m_ahead.empty()))
        lost << QObject::tr(At(ahead.to).title);
    return lost;
}

/// Its objects leave the document until it is needed again.
void xReconstruction::Sleep() {
    for (const Jaw& jaw : m_jaws) {
        Difference& own = m_asleep.emplace_back(Difference{m_table.kind->make(nullptr), {}, {}, {}});
        for (const auto& [part, id] : jaw.ids) own.objects[part];
    }
    Exchange(m_asleep);
    for (const auto& [step, guest] : m_guests) guest->Sleep();
}

void xReconstruction::Wake() {
    Exchange(m_asleep);
    m_asleep.clear();
    for (const auto& [step, guest] : m_guests) guest->Wake();
}

bool xReconstruction::WizardBack() {
    if (Guest() && Guest()->WizardBack()) return true;
    if (m_road.empty()) return false;
    if (auto& input = xDocument::GetInputMode()) input->ResetTools(false);
    Stage stage = std::move(m_road.back());
    m_road.pop_back();
    Ahead left{stage.choice, m_wizardStep, {}, std::move(stage.made), {}, {}, std::exchange(m_ahead, {}), nullptr};
    const bool discards = At(stage.step).hub;
    if (Guest() && !discards) {
        Guest()->Sleep();
        left.guest = std::move(m_guests.at(m_wizardStep));
    }
    DismissGuest();
    for (std::size_t i = 0; i < m_jaws.size(); ++i)
        for (const auto& [part, id] : m_jaws[i].ids)
            if (Here().makes.count(part.first)) stage.back[i].objects.try_emplace(part);
    std::vector<std::map<int, Tooth>> teeth;
    for (const Jaw& jaw : m_jaws) teeth.push_back(jaw.values->teeth);
    Exchange(stage.back);
    for (std::size_t i = 0; i < m_jaws.size(); ++i) TakeWithTeeth(m_jaws[i], teeth[i], stage.back[i]);
    if (stage.objects)
        stage.objects->Restore();
    else if (discards)
        FreeObjects::Show();
    Arrive(stage.step);
    if (discards) return true;
    m_ahead = std::move(stage.others);
    left.forth = std::move(stage.back);
    left.before = PrintOf(Take());
    left.teeth = GetTeethLibraryGUID(*this);
    m_ahead.push_back(std::move(left));
    return true;
}

/// What the user made for teeth that came later and are gone now.
void xReconstruction::TakeWithTeeth(Jaw& jaw, const std::map<int, Tooth>& before, Difference& difference) {
    std::erase_if(jaw.ids, [&](const auto& own) {
        const auto& [part, id] = own;
        const bool gone = before.count(part.second) && !jaw.values->teeth.count(part.second);
        if (!gone) return false;
        const auto object = Share(id);
        if (object) xDocument::GetInstance()->DeleteVisualObject(object.get(), false);
        difference.objects.try_emplace(part, object);
        return true;
    });
}
