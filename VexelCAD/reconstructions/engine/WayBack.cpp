/*
 * Takes a workflow back a step and keeps what it leaves, so that it can return there or carry the
 * user's work over. WizardBack turns the last stage of m_road into an Ahead in m_ahead, with
 * prints of the state before it. TakeAhead finds that again, IsSame tells whether anything
 * differs, and Return puts it back whole. Where something differs, FindUnchanged, Remember and
 * KeepHandwork pick what still fits. Prints are hashes of meshes; a mesh counts as handwork when
 * its print isn't the one recorded when an act made it.
 */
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

// Hashes raw bytes, so the order of points and the last bit of a coordinate count, while colours
// don't.
std::size_t PrintOf(xPolyData& mesh) {
    const auto hash = [](const auto& values) {
        return std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(values[0])});
    };
    return hash(mesh.Points()) * 31 + hash(mesh.Triangles());
}

/// Further parts of the same kind count on by hundreds.
int ToothOf(const Part& part) {
    // Parts 36, 136 and 236 all belong to tooth 36.
    return part.second % 100;
}

/// With its tooth. Other numbers are no teeth's.
bool IsGone(int number, const Design& design) {
    // Only 11 to 48 can be gone; 0 or 136 never is.
    return number > 10 && number < 49 && !design.teeth.count(number);
}

constexpr float PlaceWidth = 2;  ///< of those in which a scan may change, in mm

std::array<int, 3> CellOf(const ml::vec3f& p) {
    // A plain cast would put both sides of zero into one cell. With floor, -1 mm gives -0.5 and
    // cell -1, while 1 mm gives 0.5 and cell 0.
    const auto at = [](float value) { return static_cast<int>(std::floor(value / PlaceWidth)); };
    return {at(p.x), at(p.y), at(p.z)};
}

}  // namespace

// For each jaw: its values without meshes, a print of each mesh, and for parts that belong to no
// tooth also a print of each cell, by which FindUnchanged can tell where a scan has changed.
xReconstruction::Prints xReconstruction::PrintOf(const Designs& designs) const {
    Prints prints;
    for (const auto& design : designs) {
        Print& print = prints.emplace_back(Print{m_table.kind->make(design.get()), {}, {}});
        for (const auto& [part, mesh] : design->meshes) {
            if (!mesh) continue;
            print.meshes[part] = ::PrintOf(*mesh);
            if (part.second > 0) continue;
            Places& places = print.scans[part];
            // A sum doesn't depend on the order of the points, so cells that weren't touched keep
            // their print when a scan is renumbered. The factors tell the coordinates apart.
            for (const ml::vec3f& p : mesh->Points())  // in whatever order
                places[CellOf(p)] +=
                    std::hash<float>()(p.x) + 3 * std::hash<float>()(p.y) + 7 * std::hash<float>()(p.z);
        }
        // The prints stand for the meshes from here on, so the copied values needn't hold on to
        // them.
        print.values->meshes.clear();
        // A guest's tooth meshes are folded into the print of the same part, so reshaping there
        // counts as a change here. A part without a print starts from 0.
        if (!design->guest) continue;
        // The way on takes from a guest what the user has shaped there.
        for (const auto& own : design->guest->Take())
            for (const auto& [part, mesh] : own->meshes)
                if (own->jaw == design->jaw && mesh && part.second > 0)
                    print.meshes[part] = print.meshes[part] * 31 + ::PrintOf(*mesh);
    }
    return prints;
}

// Prints only what is new or has another pointer than before. An act that wrote into the same mesh
// object would go unnoticed, so it has to put a new one into the design. Both lists need the same
// jaws in the same order.
xReconstruction::Prints xReconstruction::PrintOf(const Designs& before, const Designs& after) const {
    Prints prints;
    for (std::size_t i = 0; i < after.size(); ++i) {
        Print& print = prints.emplace_back(Print{m_table.kind->make(after[i].get()), {}, {}});
        print.values->meshes.clear();
        for (const auto& [part, mesh] : after[i]->meshes)
            if (const auto old = before[i]->meshes.find(part);
                mesh && (old == before[i]->meshes.end() || old->second != mesh))
                print.meshes[part] = ::PrintOf(*mesh);
    }
    return prints;
}

// IsHandwork falls back on these where an Ahead has no print of a part.
void xReconstruction::RememberComputed(const Prints& made) {
    for (const Print& jaw : made)
        for (const auto& [part, print] : jaw.meshes) m_computed.insert(print);
}

bool xReconstruction::IsSame(const Ahead& ahead, const Prints& now) const {
    const auto isSame = [this](const Print& a, const Print& b) {
        return a.meshes == b.meshes && a.values->used == b.values->used &&
               std::ranges::all_of(m_table.kind->fields, [&](const auto& f) { return f.equal(*a.values, *b.values); });
    };
    // The library is compared apart because it is kept outside the designs. Another number of jaws
    // makes the states differ, too.
    return ahead.teeth == GetTeethLibraryGUID(*this) && std::ranges::equal(ahead.before, now, isSame);
}

/// Another tooth may have brought a step that wasn't there then, so what is ahead may wait at an earlier one.
std::optional<xReconstruction::Ahead> xReconstruction::TakeAhead(const WorkflowTable::Way& way) {
    // What lies directly ahead comes first, then the stages from the newest to the oldest, so the
    // nearest match wins.
    std::vector<std::vector<Ahead>*> all{&m_ahead};
    for (auto stage = m_road.rbegin(); stage != m_road.rend(); ++stage) all.push_back(&stage->others);
    for (std::vector<Ahead>* const aheads : all) {
        // In m_ahead the choice has to match unless it is negative, as for stages that were stored
        // without one. Further back the step alone is enough.
        const auto known = std::ranges::find_if(*aheads, [&](const Ahead& ahead) {
            return ahead.to == way.to && (ahead.choice < 0 || ahead.choice == way.choice || aheads != &m_ahead);
        });
        if (known == aheads->end()) continue;
        // Moved out first, because erase destroys the entry; the caller owns it afterwards.
        Ahead taken = std::move(*known);
        aheads->erase(known);
        return taken;
    }
    return {};
}

void xReconstruction::Return(Ahead ahead) {
    // The reverse of WizardBack: the kept state goes in, and `forth` then holds what it has
    // replaced, which is just what the new stage needs as its way back.
    Exchange(ahead.forth);
    // Needs the step that is being left, so Arrive comes last. The aheads of this step move into
    // the stage, and those from further on take their place.
    m_road.push_back({m_wizardStep, std::move(ahead.forth), nullptr, ahead.choice, std::move(ahead.made),
                      std::exchange(m_ahead, std::move(ahead.further))});
    if (ahead.guest) {
        ahead.guest->Wake();
        m_guests[ahead.to] = std::move(ahead.guest);
    }
    Arrive(ahead.to);
}

namespace {

using Box = std::array<ml::vec3f, 2>;

/// Of all that the design has for that tooth, with what is near; nothing without any.
std::optional<Box> BoxOf(const Design& design, int tooth) {
    constexpr float Near = 3;
    std::optional<Box> box;
    for (const auto& [part, mesh] : design.meshes) {
        if (part.second != tooth || !mesh || !mesh->HasPointsPolys()) continue;
        const double* const bounds = mesh->GetBounds();
        // Starts inside out, so the first bounds replace it on each axis. A mesh from 0 to 10 mm
        // then gives -3 to 13.
        if (!box) box = {ml::vec3f(1e9f, 1e9f, 1e9f), ml::vec3f(-1e9f, -1e9f, -1e9f)};
        for (int axis = 0; axis < 3; ++axis) {
            (*box)[0][axis] = std::min((*box)[0][axis], static_cast<float>(bounds[2 * axis]) - Near);
            (*box)[1][axis] = std::max((*box)[1][axis], static_cast<float>(bounds[2 * axis + 1]) + Near);
        }
    }
    return box;
}

/// Where one of both has other points.
template <class Places>
std::vector<std::array<int, 3>> FindChanged(const Places& one, const Places& other) {
    // Both sides are walked, since a cell may exist on one only. A cell that differs on both is
    // listed twice, which doesn't matter to the search that uses it.
    std::vector<std::array<int, 3>> changed;
    for (const auto* const places : {&one, &other})
        for (const auto& [place, print] : *places) {
            const auto a = one.find(place), b = other.find(place);
            if (a == one.end() || b == other.end() || a->second != b->second) changed.push_back(place);
        }
    return changed;
}

}  // namespace

/// The teeth for which all is as it was then. What was made for them since doesn't count, nor does a scan that has
/// changed elsewhere.
std::set<int> xReconstruction::FindUnchanged(const Print& then, const Print& now, const Design& design) const {
    // Without values there is nothing to compare with, so no tooth counts as unchanged.
    if (!then.values) return {};
    // A field without equalFor belongs to the whole jaw, so a difference there rules out all
    // teeth. The others are compared for each tooth below.
    const auto& fields = m_table.kind->fields;
    if (!std::ranges::all_of(fields, [&](const auto& f) { return f.equalFor || f.equal(*then.values, *now.values); }))
        return {};
    std::vector<std::array<int, 3>> changed;
    // Both prints must come from PrintOf(designs), which gives each scan a mesh print as well;
    // at() would throw without it. Equal mesh prints spare the search by cells.
    for (const auto& [part, places] : then.scans) {
        const auto own = now.scans.find(part);
        if (own == now.scans.end()) return {};
        if (then.meshes.at(part) == now.meshes.at(part)) continue;
        const auto more = FindChanged(places, own->second);
        changed.insert(changed.end(), more.begin(), more.end());
    }
    std::set<int> unchanged;
    for (const auto& [tooth, kind] : now.values->teeth) {
        const auto isSame = [&, tooth = tooth](const auto& f) {
            return !f.equalFor || f.equalFor(*then.values, *now.values, tooth);
        };
        // Asks only for parts that were there then, so parts that came since don't matter.
        const auto isThere = [&, tooth = tooth](const auto& own) {
            const auto found = now.meshes.find(own.first);
            return own.first.second != tooth || (found != now.meshes.end() && found->second == own.second);
        };
        if (!std::ranges::all_of(fields, isSame) || !std::ranges::all_of(then.meshes, isThere)) continue;
        const auto box = changed.empty() ? std::nullopt : BoxOf(design, tooth);
        // Without a box nobody can tell how far away a change is, so each changed cell counts as
        // near.
        const auto isNear = [&](const std::array<int, 3>& place) {
            for (int axis = 0; axis < 3; ++axis) {
                // Cell 4 spans 8 to 10 mm: a box that begins at 11 on this axis misses it, one
                // that begins at 9 doesn't.
                const float low = static_cast<float>(place[axis]) * PlaceWidth;
                if (box && (low > (*box)[1][axis] || low + PlaceWidth < (*box)[0][axis])) return false;
            }
            return true;
        };
        if (std::ranges::none_of(changed, isNear)) unchanged.insert(tooth);
    }
    return unchanged;
}

/// Whether it isn't as an act has made it.
bool xReconstruction::IsHandwork(const Ahead& ahead, std::size_t jaw, const Part& part) const {
    // The part must be among the objects of that jaw, or at() throws.
    const auto& object = ahead.forth[jaw].objects.at(part);
    if (!object) return false;
    const std::size_t print = ::PrintOf(*PatientMesh(*object));
    // With no record of this part, it is the user's only if no act is known to have made such a
    // mesh.
    if (jaw >= ahead.made.size() || !ahead.made[jaw].meshes.count(part)) return !m_computed.count(print);
    return ahead.made[jaw].meshes.at(part) != print;
}

/// There or further on.
bool xReconstruction::HasHandwork(const Ahead& ahead, std::size_t jaw, int tooth) const {
    // Looks at the tooth's own parts, those counted on by hundreds included, and then into the
    // aheads beyond, however deep they go.
    return std::ranges::any_of(ahead.forth[jaw].objects,
                               [&](const auto& one) {
                                   return ToothOf(one.first) == tooth && m_table.ownParts.count(one.first.first) &&
                                          IsHandwork(ahead, jaw, one.first);
                               }) ||
           std::ranges::any_of(ahead.further, [&](const Ahead& next) { return HasHandwork(next, jaw, tooth); });
}

/// What acts may lead on, and what is neither as it was then nor as the way here has made it.
void xReconstruction::Remember(const Ahead& ahead, const Prints& now, const Designs& designs) const {
    for (std::size_t i = 0; i < designs.size(); ++i) {
        Past& past = designs[i]->past;
        for (const auto& [tooth, kind] : designs[i]->teeth) {
            // One shaped part is enough: then all own parts of that tooth are handed on, also
            // those that an act had made.
            if (!HasHandwork(ahead, i, tooth)) continue;
            for (const auto& [part, object] : ahead.forth[i].objects)
                if (object && ToothOf(part) == tooth && m_table.ownParts.count(part.first))
                    past.shaped[part] = PatientMesh(*object);
        }
        // Part and print have to match together, so a known mesh under another part still counts
        // as changed.
        for (const auto& own : now[i].meshes) {
            const auto isIn = [&](const Prints& known) {
                return i < known.size() && std::ranges::count(known[i].meshes, own) > 0;
            };
            if (!isIn(ahead.before) && (m_road.empty() || !isIn(m_road.back().made))) past.changed.insert(own.first);
        }
    }
}

/// For which teeth the way has led to other values than then, and where those that the user had set are lost by that.
struct xReconstruction::Others {
    // Stands in `lost` for a value of the whole jaw; no tooth has this number.
    static constexpr int Jaw = -1;
    std::set<int> values, lost;
};

/// Values that the user had changed count again, unless the way there has led to others now.
xReconstruction::Others xReconstruction::TakeValues(const Difference& forth, const Print& made, Design& design) const {
    Others others;
    // Without recorded values nobody can tell what the user had set, so a changed field that has
    // come out otherwise than in `forth` counts as lost.
    const Design& was = made.values ? *made.values : *forth.values;
    for (const std::size_t field : forth.changed) {
        const DesignKind::Field& own = m_table.kind->fields[field];
        if (!own.equalFor) {
            // The value is still as the step had left it, so the user hasn't set it.
            if (made.values && own.equal(*forth.values, was)) continue;
            // If the step gave 1 then and the user made it 3, a 1 now becomes 3 again, while a 2
            // now stays and the 3 is lost. The swap works on a fresh copy, as `forth` must stay as
            // it is.
            if (own.equal(design, was))
                own.exchange(*m_table.kind->make(forth.values.get()), design);
            else
                others.lost.insert(Others::Jaw);
            continue;
        }
        // Taken from all three, since a value may exist for a tooth in only one of them.
        std::set<int> teeth;
        for (const auto& known : {own.teeth(*forth.values), own.teeth(was), own.teeth(design)})
            teeth.insert(known.begin(), known.end());
        for (const int tooth : teeth) {
            if (IsGone(tooth, design)) continue;
            const bool isSame = own.equalFor(design, was, tooth);
            // Noted even where the user had set nothing: old meshes mustn't go onto a tooth whose
            // values have come out otherwise.
            if (!isSame) others.values.insert(tooth);
            if (made.values && own.equalFor(*forth.values, was, tooth)) continue;
            if (isSame)
                own.takeFor(design, *forth.values, tooth);
            else
                others.lost.insert(tooth);
        }
    }
    return others;
}

/// What the user made of meshes goes into the designs where these have come out as they did then, and all that rests on
/// a tooth alone with which nothing has changed. Tells what is lost. `left`: what no act has led on.
QStringList xReconstruction::KeepHandwork(const Ahead& ahead, const std::vector<std::set<int>>& unchanged,
                                          const std::vector<Past>& left, const Designs& after) const {
    QStringList lost;
    for (std::size_t i = 0; i < after.size(); ++i) {
        Design& design = *after[i];
        const Print made = i < ahead.made.size() ? ahead.made[i] : Print();
        // Has to precede the meshes, which go by the values that differ or are lost.
        const Others others = TakeValues(ahead.forth[i], made, design);
        for (const auto& [part, object] : ahead.forth[i].objects) {
            const int tooth = ToothOf(part);
            const bool isOwn = m_table.ownParts.count(part.first) > 0;
            // For an unchanged tooth its own parts return as they were, shaped by hand or not; a
            // null object removes the part.
            if (isOwn && unchanged[i].count(tooth) && !others.values.count(tooth)) {
                if (object)
                    design.meshes[part] = PatientMesh(*object);
                else
                    design.meshes.erase(part);
                continue;
            }
            // From here on only handwork matters, and parts of teeth that are gone aren't
            // reported.
            if (!object || IsGone(tooth, design) || !IsHandwork(ahead, i, part)) continue;
            // The user's mesh may replace only the very one that it was shaped from: its print
            // must be the same then and now, with no value lost for the tooth or jaw. Otherwise
            // its name is reported once, except for own parts that are no longer in `left`.
            const auto was = made.meshes.find(part);
            const auto is = design.meshes.find(part);
            if (!others.lost.count(tooth) && !others.lost.count(Others::Jaw) && was != made.meshes.end() &&
                is != design.meshes.end() && ::PrintOf(*is->second) == was->second)
                is->second = PatientMesh(*object);
            else if (!(isOwn && !left[i].shaped.count(part)) && !lost.contains(object->GetDisplayText()))
                lost << object->GetDisplayText();
        }
    }
    // The guest itself isn't put back here, so if it had a way behind or ahead of it, the step's
    // title is reported.
    if (ahead.guest && (!ahead.guest->m_road.empty() || !ahead.guest->m_ahead.empty()))
        lost << QObject::tr(At(ahead.to).title);
    return lost;
}

Status xReconstruction::WizardReturn(int step) {
    const auto isKnown = [this](int to) {
        const auto leadsThere = [to](const Ahead& ahead) { return ahead.to == to; };
        return std::ranges::any_of(m_ahead, leadsThere) ||
               std::ranges::any_of(m_road, [&](const Stage& s) { return std::ranges::any_of(s.others, leadsThere); });
    };
    std::set<int> passed;
    // `passed` ends the walk when a step comes round again. A guest that still has ways of its own
    // ends it, too.
    while (m_wizardStep != step && passed.insert(m_wizardStep).second && !(Guest() && !Guest()->Ways().empty())) {
        const Designs now = Take();
        std::map<int, int> open;  // the steps that the choices lead to
        for (const auto& way : Here().ways)
            if (IsOpen(way, now)) open.emplace(way.choice, way.to);
        if (open.empty()) break;
        // A way to something that waits ahead is preferred; otherwise the lowest open choice is
        // taken.
        const auto known = std::ranges::find_if(open, [&](const auto& way) { return isKnown(way.second); });
        if (Status went = WizardNext((known == open.end() ? open.begin() : known)->first); !went) return went;
    }
    return {};
}

/// Its objects leave the document until it is needed again.
void xReconstruction::Sleep() {
    for (const Jaw& jaw : m_jaws) {
        Difference& own = m_asleep.emplace_back(Difference{m_table.kind->make(nullptr), {}, {}, {}});
        // Enters a null object for each part. The Exchange swaps these for the real ones, so
        // m_asleep holds the objects while the jaw has none.
        for (const auto& [part, id] : jaw.ids) own.objects[part];
    }
    Exchange(m_asleep);
    for (const auto& [step, guest] : m_guests) guest->Sleep();
}

void xReconstruction::Wake() {
    Exchange(m_asleep);
    // Emptied after the swap, or the next Sleep would append to old entries and no longer have one
    // for each jaw.
    m_asleep.clear();
    for (const auto& [step, guest] : m_guests) guest->Wake();
}

bool xReconstruction::WizardBack() {
    // A guest goes back first; this workflow moves only when the guest has no way back left.
    if (Guest() && Guest()->WizardBack()) return true;
    if (m_road.empty()) return false;
    if (auto& input = xDocument::GetInputMode()) input->ResetTools(false);
    Stage stage = std::move(m_road.back());
    m_road.pop_back();
    // Filled in two parts: step and aheads are taken now, before they change, while `forth`,
    // `before` and the library follow once the earlier state is back.
    Ahead left{stage.choice, m_wizardStep, {}, std::move(stage.made), {}, {}, std::exchange(m_ahead, {}), nullptr};
    // Going back to a hub keeps nothing of what is left: the guest isn't put to sleep, and m_ahead
    // stays empty.
    const bool discards = At(stage.step).hub;
    if (Guest() && !discards) {
        Guest()->Sleep();
        // Moved out before DismissGuest, so that the guest lives on in `left`.
        left.guest = std::move(m_guests.at(m_wizardStep));
    }
    DismissGuest();
    // Here() is still the step being left. Parts that it makes and the stage doesn't know get a
    // null object, so that the Exchange takes them out; entries that the stage has stay.
    for (std::size_t i = 0; i < m_jaws.size(); ++i)
        for (const auto& [part, id] : m_jaws[i].ids)
            if (Here().makes.count(part.first)) stage.back[i].objects.try_emplace(part);
    // Copied before the Exchange brings the earlier teeth back, as TakeWithTeeth compares the two.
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
    // After the Exchange this holds the state that was left, which is what Return puts back.
    left.forth = std::move(stage.back);
    // Printed from the restored state, since that is what IsSame compares with when the user goes
    // on.
    left.before = PrintOf(Take());
    left.teeth = GetTeethLibraryGUID(*this);
    m_ahead.push_back(std::move(left));
    return true;
}

/// What the user made for teeth that came later and are gone now.
void xReconstruction::TakeWithTeeth(Jaw& jaw, const std::map<int, Tooth>& before, Difference& difference) {
    std::erase_if(jaw.ids, [&](const auto& own) {
        const auto& [part, id] = own;
        // If there were 35 and 36 and only 35 is left, the parts numbered 36 go.
        const bool gone = before.count(part.second) && !jaw.values->teeth.count(part.second);
        if (!gone) return false;
        // Shared before the document deletes it, so that the object lives on in `difference` for
        // the way forth. try_emplace leaves an entry that is there already.
        const auto object = Share(id);
        if (object) xDocument::GetInstance()->DeleteVisualObject(object.get(), false);
        difference.objects.try_emplace(part, object);
        return true;
    });
}
