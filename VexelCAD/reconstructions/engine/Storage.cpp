/*
 * Writes a workflow into the project's XML and reads it back: its values, the numbers of its
 * objects, its guests and the stages of its way back. WriteData goes from the workflow to its jaws
 * and then to the road, while ReadOnElement takes one child element at a time and chooses by its
 * tag. Elements that nobody recognises are kept and written again. OnReadFinished has to come
 * after all children, since only then can used objects be told from own ones and damaged stages be
 * cut off.
 */
#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

using namespace xSerializeLibrary;

// A workflow's element holds its values and the numbers of its objects, each under its own name. With two jaws these
// lie in an element for each. The way back is one element beside them.

void DesignStorage::Write(QDomDocument& document, QDomElement& parent, const char* name,
                          const std::map<int, Tooth>& teeth) {
    // An empty map writes nothing; on the way back WriteRoad marks such a field with an element of
    // its own.
    if (teeth.empty()) return;
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(teeth.size()));
    for (const auto& [number, tooth] : teeth) {
        QDomElement element = document.createElement("ToothInfo");
        list.appendChild(element);
        // Tooth 36 is stored as quadrant 3 and place 6, and Read joins them again as 3 * 10 + 6.
        const int quadrant = number / 10, place = number % 10;
        WriteArray(document, element, "Number", &place, 1);
        WriteArray(document, element, "Quadrant", &quadrant, 1);
        WriteArray(document, element, "Type", &tooth.type, 1);
    }
}

void DesignStorage::Read(const QDomElement& element, std::map<int, Tooth>& teeth) {
    teeth.clear();
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        int quadrant = 0, place = 0;
        Tooth tooth;
        ReadArray(child.firstChildElement("Number"), &place);
        ReadArray(child.firstChildElement("Quadrant"), &quadrant);
        ReadArray(child.firstChildElement("Type"), &tooth.type);
        // Both start at 0, which is refused here, so only 11 to 18, 21 to 28, 31 to 38 and 41 to
        // 48 get in. A tooth that is listed twice keeps its last entry.
        if (quadrant >= 1 && quadrant <= 4 && place >= 1 && place <= 8) teeth[quadrant * 10 + place] = tooth;
    }
}

namespace {

/// Of a guest: the step that it stands in for.
constexpr auto GuestStep = "GuestStep";
/// Numbers of the objects that the workflow only uses.
constexpr auto ObjectIds = "ObjectIds";
constexpr auto LabelEdit = "MeshLabelEditReconstruction";
constexpr auto TeethLibrary = "TeethLibraryGUID";
/// Marks the material that the workflow began with. It is only kept.
constexpr auto Initial = "Initial";
constexpr auto GenericIds = "GenericIds", ImageIds = "ImageIds";
/// Marks a value of the way back that was empty then: many write nothing in that case.
constexpr auto Empty = "Empty";

// Roles by the name under which they are stored. Where two share a name, emplace keeps the first
// one in the set's order.
std::map<QString, Role> ByElement(const std::set<Role>& all) {
    std::map<QString, Role> roles;
    for (const Role& role : all) roles.emplace(QString(role.element), role);
    return roles;
}

}  // namespace

QDomElement xReconstruction::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    // For a guest this tag is what ReadOnElement hands to DocumentClasses to make the right
    // workflow again.
    QDomElement element = document.createElement(GetElementName());
    parent.appendChild(element);
    WriteString(document, element, "Name", m_name);
    WriteArray(document, element, "Type", &m_type, 1);
    WriteArray(document, element, "Id", &m_id, 1);
    // Stands before the teeth library, which reading accepts only once the hash isn't 0.
    WriteArray(document, element, "Hash", &m_hash, 1);
    WriteArray(document, element, "WizardStep", &m_wizardStep, 1);
    const PlanLink& plan = PlanLink::Of(*this);
    WriteArray(document, element, "PlanTransform", plan.transform.data(), 16);
    if (!plan.sources.isEmpty()) WriteString(document, element, "Sources", plan.sources);
    if (!plan.agreed.isEmpty()) WriteString(document, element, "AgreedSources", plan.agreed);
    if (const QString library = GetTeethLibraryGUID(*this); !library.isEmpty())
        WriteString(document, element, TeethLibrary, library);
    // Pictures and other companions go into separate lists. Reading joins both into m_companions,
    // so how they were mixed isn't kept.
    for (const bool pictures : {false, true}) {
        std::vector<int> ids;
        for (const xVisualObject* const object : GetCompanions())
            if (IsPicture(object->GetType()) == pictures) ids.push_back(object->GetId());
        if (!ids.empty())
            WriteArray(document, element, pictures ? ImageIds : GenericIds, ids.data(), static_cast<int>(ids.size()));
    }
    // A single jaw writes straight into the workflow's element; otherwise each gets an element of
    // its own below m_table.jaws. That tag is how reading tells the two layouts apart.
    if (m_jaws.size() == 1) {
        WriteJaw(document, element, m_jaws.front(), project);
    } else {
        QDomElement list = AppendParentNode(document, element, m_table.jaws, static_cast<int>(m_jaws.size()));
        for (const Jaw& jaw : m_jaws) {
            QDomElement own = document.createElement(GetElementName());
            own.setAttribute("Key", jaw.values->jaw);
            list.appendChild(own);
            WriteJaw(document, own, jaw, project);
        }
    }
    // WriteData returns the element that it has appended, so the step can be set on it afterwards.
    // This attribute is what marks a guest when reading.
    for (const auto& [step, guest] : m_guests)
        guest->WriteData(document, element, project).setAttribute(GuestStep, step);
    if (const xVisualObject* const edited = GetMeshLabelEdit()) {
        QDomElement edit = document.createElement(LabelEdit);
        element.appendChild(edit);
        const int id = edited->GetId();
        WriteArray(document, edit, "LabelId", &id, 1);
    }
    if (project) WriteRoad(document, element, project);
    // These nodes belong to m_keeper, another document, so they have to be imported before they
    // can be appended here.
    for (const QDomElement& unknown : m_unknown) element.appendChild(document.importNode(unknown, true));
    return element;
}

void xReconstruction::WriteJaw(QDomDocument& document, QDomElement& element, const Jaw& jaw,
                               xSaveProject* project) const {
    for (const auto& field : m_table.kind->fields) field.write(*jaw.values, document, element, project);
    std::map<Role, QMap<int, int>> numbers;
    // Numbers of used and own objects are gathered alike and written by role. The used ones are
    // listed once more under ObjectIds, from which SortNumbers can separate them again.
    std::set<int> used;
    for (const auto* parts : jaw.Numbers())
        for (const auto& [part, id] : *parts) {
            const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id);
            // Leaves out numbers whose object has gone from the document or isn't saved, since
            // they would lead nowhere after loading.
            if (!object || object->GetDisableSave()) continue;
            numbers[part.first][part.second] = id;
            if (parts == &jaw.values->used) used.insert(id);
        }
    const std::vector<int> ids(used.begin(), used.end());
    if (!ids.empty()) WriteArray(document, element, ObjectIds, ids.data(), static_cast<int>(ids.size()));
    for (const auto& [role, byTooth] : numbers) WriteIds(document, element, role.element, byTooth);
}

/// False for elements that it doesn't know.
bool xReconstruction::ReadJaw(const QDomElement& child, Jaw& jaw, xLoadProject* project) const {
    const QString tag = child.tagName();
    // The comma makes the element count as known whatever the read returns, so a field that failed
    // to load doesn't end up in m_unknown.
    for (const auto& field : m_table.kind->fields)
        if (tag == field.name) return field.read(*jaw.values, child, project), true;
    if (tag == ObjectIds) {
        std::vector<int> ids;
        ReadArray(child, ids);
        // The real roles aren't known here, so the numbers wait under a makeshift role, each as
        // its own key, until SortNumbers replaces them.
        for (const int id : ids) jaw.values->used[{Role{ObjectIds, {}, ""}, id}] = id;
        return true;
    }
    for (const auto& [element, role] : ByElement(m_roles)) {
        // Lists carry the role's element with an "s" at the end: a role stored as VirtualGingivaId
        // would be read from VirtualGingivaIds.
        if (tag != element + "s") continue;
        QMap<int, int> ids;
        ReadIds(child, ids);
        // Used objects land among the jaw's own at first, too; SortNumbers moves them.
        for (auto id = ids.begin(); id != ids.end(); ++id) jaw.ids[{role, id.key()}] = id.value();
        return true;
    }
    return false;
}

/// Tells the numbers of used objects from those of its own, once all are read.
void xReconstruction::SortNumbers(Jaw& jaw) {
    // Taking the makeshift list out leaves `used` empty for entries with their real roles. If 7 is
    // listed and the jaw has 7 and 9, then 7 moves to `used` and 9 stays its own.
    const auto listed = std::exchange(jaw.values->used, {});
    for (auto entry = jaw.ids.begin(); entry != jaw.ids.end();) {
        const bool used =
            std::any_of(listed.begin(), listed.end(), [&](const auto& l) { return l.second == entry->second; });
        if (used) jaw.values->used.insert(*entry);
        // erase returns the entry after the removed one, which keeps the iterator valid.
        entry = used ? jaw.ids.erase(entry) : std::next(entry);
    }
}

bool xReconstruction::ReadOnElement(QDomElement& child, xLoadProject* project) {
    const QString tag = child.tagName();
    if (tag == "Name") return ReadString(child, m_name);
    if (tag == "Type") return ReadArray(child, &m_type);
    if (tag == "Id") return ReadArray(child, &m_id);
    if (tag == "Hash") return ReadArray(child, &m_hash);
    if (tag == "WizardStep") return ReadArray(child, &m_wizardStep);
    if (tag == "Sources") return ReadString(child, PlanLink::Of(*this).sources);
    if (tag == "AgreedSources") return ReadString(child, PlanLink::Of(*this).agreed);
    if (tag == "PlanTransform") return ReadArray(child, PlanLink::Of(*this).transform.data(), 16);
    if (tag == TeethLibrary) {
        QString library;
        // Libraries are filed by the workflow's hash. While that is 0 the entry would be shared by
        // all workflows without one, so the value is dropped, yet the element counts as read.
        if (ReadString(child, library) && m_hash) SetTeethLibraryGUID(*this, library);
        return true;
    }
    if (tag == GenericIds || tag == ImageIds) {
        std::vector<int> ids;
        ReadArray(child, ids);
        m_companions.insert(m_companions.end(), ids.begin(), ids.end());
        return true;
    }
    if (tag == m_table.jaws) {
        // The stored jaws replace the one that was there, each starting with empty values from
        // make(nullptr).
        m_jaws.clear();
        for (QDomElement own = child.firstChildElement(); !own.isNull(); own = own.nextSiblingElement()) {
            Jaw& jaw = m_jaws.emplace_back(Jaw{m_table.kind->make(nullptr), {}});
            for (QDomElement e = own.firstChildElement(); !e.isNull(); e = e.nextSiblingElement())
                ReadJaw(e, jaw, project);
        }
        // One jaw has to remain even if the list was empty, as later elements are read into
        // m_jaws.front().
        if (m_jaws.empty()) m_jaws.push_back({m_table.kind->make(nullptr), {}});
        return true;
    }
    if (tag == "StepChanges") return ReadRoad(child, project), true;
    if (tag == LabelEdit) return ReadArray(child.firstChildElement("LabelId"), &m_edited), true;
    if (child.hasAttribute(GuestStep)) {
        auto made = DocumentClasses::MakeReconstruction(tag);
        // Ownership passes to m_guests only if the class made is an xReconstruction. Otherwise
        // `made` deletes it, and the element goes on to the last lines, where it can be kept as
        // unknown.
        if (auto* const guest = dynamic_cast<xReconstruction*>(made.get())) {
            made.release();
            m_guests[child.attribute(GuestStep).toInt()].reset(guest);
            guest->ReadData(child, project, true);
            return true;
        }
    }
    // The mark is tested first, so that marked material isn't read into the jaw even if its tag is
    // that of a field. m_keeper owns the copy, which therefore outlasts the document being read.
    if (child.hasAttribute(Initial) || !ReadJaw(child, m_jaws.front(), project))
        m_unknown.push_back(m_keeper.importNode(child, true).toElement());
    return true;
}

void xReconstruction::OnReadFinished(xLoadProject*) {
    // Every stage needs one difference for each jaw, because going back walks both lists by the
    // same index.
    for (Jaw& jaw : m_jaws) SortNumbers(jaw);
    // Where the way back is damaged it ends.
    const auto damaged = std::find_if(m_road.rbegin(), m_road.rend(),
                                      [this](const Stage& stage) { return stage.back.size() != m_jaws.size(); });
    // The search runs from the newest stage, and base() points just behind the one found. If stage
    // 2 of 0 to 4 is damaged, 0 to 2 go while 3 and 4 stay; if none is, base() is begin() and
    // nothing goes.
    m_road.erase(m_road.begin(), damaged.base());
    if (m_id == -1) m_id = xDocument::GetInstance()->GetFirstAvailableReconstructionId();
}

void xReconstruction::WriteRoad(QDomDocument& document, QDomElement& element, xSaveProject* project) const {
    if (m_road.empty()) return;
    // Oldest stage first, as ReadRoad appends them in the same order. What lies ahead in `others`
    // isn't written, so after loading a stage knows only its way back.
    QDomElement list = AppendParentNode(document, element, "StepChanges", static_cast<int>(m_road.size()));
    for (const Stage& stage : m_road) {
        QDomElement change = document.createElement("StepChange");
        change.setAttribute("Step", stage.step);
        change.setAttribute("Choice", stage.choice);
        if (stage.objects) change.setAttribute("Seen", stage.objects->GetSeen());
        list.appendChild(change);
        for (std::size_t i = 0; i < stage.back.size(); ++i) {
            const Difference& difference = stage.back[i];
            QDomElement jaw = document.createElement("JawChange");
            change.appendChild(jaw);
            for (const std::size_t changed : difference.changed) {
                // `changed` holds positions in the table of fields, but the file holds their
                // names. Reading looks the positions up again, so the table may be reordered
                // without harm to stored projects.
                const DesignKind::Field& field = m_table.kind->fields[changed];
                field.write(*difference.values, document, jaw, project);
                // A field that wrote nothing was empty. Without the mark, reading would take it
                // for unchanged, and going back would leave the newer value standing.
                if (!jaw.firstChildElement(field.name).isNull()) continue;
                QDomElement empty = document.createElement(field.name);
                empty.setAttribute(Empty, 1);
                jaw.appendChild(empty);
            }
            const auto add = [&](const char* name, const Part& part) {
                QDomElement entry = document.createElement(name);
                entry.setAttribute("Role", part.first.element);
                entry.setAttribute("Tooth", part.second);
                return jaw.appendChild(entry).toElement();
            };
            // `used` is optional: a list that became empty differs from one that didn't change.
            // This entry says that there is a list and has to precede its UsedObject entries,
            // which reading ignores otherwise.
            if (difference.used) add("UsedObjects", {});
            if (difference.used)
                for (const auto& [part, id] : *difference.used) add("UsedObject", part).setAttribute("Id", id);
            for (const auto& [part, object] : difference.objects) {
                QDomElement entry = add("ChangedObject", part);
                // A null object means that the part wasn't there; its entry is written without a
                // child, and that is how reading knows.
                if (object) object->WriteData(document, entry, project);
                // There may be fewer prints than jaws, so the index is checked before use.
                if (i >= stage.made.size()) continue;
                if (const auto made = stage.made[i].meshes.find(part); made != stage.made[i].meshes.end())
                    entry.setAttribute("Made", QString::number(made->second));
            }
        }
    }
}

void xReconstruction::ReadRoad(const QDomElement& element, xLoadProject* project) {
    const auto roles = ByElement(m_roles);
    for (QDomElement change = element.firstChildElement(); !change.isNull(); change = change.nextSiblingElement()) {
        Stage& stage = m_road.emplace_back(Stage{change.attribute("Step").toInt(), {}});
        stage.choice = change.attribute("Choice", "-1").toInt();
        if (change.hasAttribute("Seen")) stage.objects = std::make_shared<FreeObjects>(change.attribute("Seen"));
        for (QDomElement jaw = change.firstChildElement(); !jaw.isNull(); jaw = jaw.nextSiblingElement()) {
            Difference& difference = stage.back.emplace_back(Difference{m_table.kind->make(nullptr), {}, {}, {}});
            // Grows together with stage.back, so that one index means the same jaw in both.
            Print& made = stage.made.emplace_back();
            for (QDomElement entry = jaw.firstChildElement(); !entry.isNull(); entry = entry.nextSiblingElement()) {
                // The mere presence of a field's element marks it as changed. With the Empty mark
                // nothing is read, and the value that make(nullptr) gave stands for the empty one.
                for (std::size_t f = 0; f < m_table.kind->fields.size(); ++f)
                    if (entry.tagName() == m_table.kind->fields[f].name) {
                        if (!entry.hasAttribute(Empty))
                            m_table.kind->fields[f].read(*difference.values, entry, project);
                        difference.changed.insert(f);
                    }
                if (entry.tagName() == "UsedObjects") difference.used.emplace();
                const auto role = roles.find(entry.attribute("Role"));
                // Fields end here, as do entries whose role the workflow doesn't have.
                if (role == roles.end()) continue;
                const Part part{role->second, entry.attribute("Tooth").toInt()};
                if (entry.tagName() == "UsedObject" && difference.used)
                    difference.used->emplace(part, entry.attribute("Id").toInt());
                if (entry.tagName() != "ChangedObject") continue;
                if (entry.hasAttribute("Made")) made.meshes[part] = entry.attribute("Made").toULongLong();
                QDomElement stored = entry.firstChildElement();
                // Without a child the pointer stays null and is entered as such, which records
                // that the part was missing at that stage.
                auto object = stored.isNull() ? nullptr : std::make_shared<xMeshLabel>();
                // A damaged object isn't waited for: what is there stays.
                if (!object || object->ReadData(stored, project, true)) difference.objects[part] = std::move(object);
            }
        }
    }
}
