// Plans of other programs, which lie beside the project and tell what was changed there.
#include <set>

#include "VexelView/items/RecordStore.h"
#include "VexelView/items/TItem3DCollection.h"

/// Reads a catalogue record. The same part keeps its mesh, which such documents may leave out.
template <class Info, class Mark>
static Status Follow(const xVarororAzerudiDocument& document, const QString& prefix, Info& info, Mark mark) {
    // The caller passes a copy of its record, so a failed read may leave that half filled without
    // harm to the item. The mark is the field that identifies the part: when it reads the same as
    // before, the old mesh still fits; when it differs, the entry stays without one.
    const Info before = info;
    if (const Status read = records::Load(document, prefix, info); !read) return read;
    if (!info.mesh && info.*mark == before.*mark) info.mesh = before.mesh;
    return {};
}

// Reads everything into a local pose and plan and touches the pin only after the last read has
// succeeded. A failure therefore leaves the pin as it was. A block that the document lacks keeps
// its present values.
Status TPin::LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    ItemPose pose;
    if (const Status placed = LoadPose(document, prefix, pose); !placed) return placed;
    Plan plan = m_plan;
    if (document.TagExists(prefix + "INFO")) {
        if (const Status read = Follow(document, prefix + "INFO::", plan.Pin, &TPinInfo::fileName); !read) return read;
    }
    if (document.TagExists(prefix + "SLEEVE_INFO::SLEEVE_ORIGINAL_NAME")) {
        std::string name;
        document.GetData(prefix + "SLEEVE_INFO::SLEEVE_ORIGINAL_NAME", name);
        if (name != plan.Sleeve.name) plan.Sleeve = {};  // another one doesn't take over what it leaves out
        const Status read = Follow(document, prefix + "SLEEVE_INFO::", plan.Sleeve, &TSleeveInfo::stlFileGuid);
        if (!read) return read;
    }
    m_plan = std::move(plan);
    // Implants come through here too, but they take their name from the implant record, in their
    // own override.
    if (GetType() == _PIN_OBJECT && !m_plan.Pin.name.empty()) SetName(QString::fromStdString(m_plan.Pin.name));
    InitVtkHandle(pose.Position, pose.Axis, pose.Up);
    return {};
}

// Reads the implant's own records into copies, then lets the pin's loader read pose, pin and
// sleeve. Both halves take effect together or not at all.
Status TImplant::LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    ImplantPlan plan = m_implant;
    TModelInfo model = m_plan.Model;
    const std::string sum = plan.Info.fileSha;
    if (const Status read = Follow(document, prefix + "IMPLANT::", plan.Info, &TImplantInfo::guid); !read) return read;
    // The file's sum is kept like the mesh: only while the guid is unchanged. m_implant still
    // holds the old record here, which makes the comparison possible.
    if (plan.Info.fileSha.empty() && plan.Info.guid == m_implant.Info.guid) plan.Info.fileSha = sum;
    if (document.TagExists(prefix + "ABUTMENT")) {
        // Indexing creates the slot when the implant had no abutment, so an entry that turns out
        // empty has to be erased again below. That is also how a removed abutment leaves the plan.
        Part& abutment = plan.Parts[_ABUTMENT_OBJECT];
        const Status read = Follow(document, prefix + "ABUTMENT::", abutment.Info, &TAbutmentInfo::guid);
        if (!read) return read;
        if (abutment.Info.IsEmpty()) plan.Parts.erase(_ABUTMENT_OBJECT);
    }
    if (document.TagExists(prefix + "IMPLANT_MODEL::name")) {
        const Status read = Follow(document, prefix + "IMPLANT_MODEL::", model, &TModelInfo::stlFileGuid);
        if (!read) return read;
        // Others have the analog only; what holds it in the model is always the same.
        model.supportR = 6.2, model.supportLength = 30, model.bottomExtrusionR = 2.2, model.baseLength = 40;
    }
    // The document has the drill length in volume units, the plan in millimetres. At 2 units per
    // mm a plan of 10 mm starts as 20, and a stored 24 comes back as 12 mm.
    double drill = plan.DrillLength * UnitsPerMm();
    document.GetData(prefix + "IMPLANT::DRILL_LENGTH", drill);
    plan.DrillLength = drill / UnitsPerMm();

    // The new record is in place while the pin's loader runs. If that fails, the second swap puts
    // the old one back.
    std::swap(m_implant, plan);
    if (const Status placed = TPin::LoadFromMinXML(document, prefix); !placed) {
        std::swap(m_implant, plan);
        return placed;
    }
    // Waits for the pin's loader, since a failure there must leave the old analog in m_plan.
    m_plan.Model = std::move(model);
    if (!m_implant.Info.name.empty()) SetName(QString::fromStdString(m_implant.Info.name));
    if (!DrillLengths().empty()) SetDrillLength(m_implant.DrillLength);
    return {};
}

Status TNerve::LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    return LoadFromXML(document, prefix);
}

// Brings the plan in line with the document: each record is matched to an item or gets a new one,
// and items that no record claimed are deleted at the end, tooth markers excepted.
Status TItem3DCollection::LoadFromMinimalXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int count = 0;
    // Without this check a document of another kind would empty the plan.
    if (document.GetData(prefix + "OBJECTS_COUNT", count) != 0 || count < 0)
        return Fail(Failure::Kind::BadFile, "The second document of the project holds no plan.");
    std::set<const TObject3D*> listed;
    QStringList problems;
    for (int i = 0; i < count; ++i) {
        const QString path = prefix + QStringLiteral("OBJECT_%1::").arg(i);
        int type = 0, subType = 0;
        QString name;
        if (document.GetData(path + "OBJECT_TYPE", type) != 0)
            return Fail(Failure::Kind::BadFile, "The second document of the project is damaged.");
        document.GetData(path + "OBJECT_SUB_TYPE", subType);
        document.GetData(path + "OBJECT_NAME", name);
        TObject3D* item = nullptr;
        // An item can serve one record only, so equal names don't collapse into one. With two pins
        // of the same name, the first record takes the later pin and the second record the
        // earlier.
        for (TObject3D* const each : AllItems()) {
            const bool same = each->GetName() == name && each->GetType() == type && each->GetSubType() == subType;
            if (same && !listed.count(each)) item = each;
        }
        // For these kinds the document's data are read and missing items are created. Other kinds
        // are only matched, and shown again if they were deleted.
        const bool moves = type == _NERVE_OBJECT || type == _PIN_OBJECT || (type == _IMPLANT_OBJECT && subType == 0);
        const bool fresh = !item;
        if (fresh && moves) item = AddObject(TObjectType(type), TObjectType(subType));
        if (!item) continue;  // only its name is told
        if (fresh) item->SetSubType(TObjectType(subType));
        // Listed before it is read, so that an existing item whose record fails keeps its old
        // state instead of being deleted below.
        listed.insert(item);
        if (const Status read = moves ? item->LoadFromMinXML(document, path) : Status(); !read) {
            problems << QStringLiteral("%1: %2").arg(name, QString::fromStdString(read.error().text));
            if (fresh) continue;
        }
        if (!item->IsDeleted()) continue;
        item->SetDeleted(false);
        item->SetVisible(true);
    }
    // Goes from the end, so that a removal can't shift the indices still to be visited.
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        const TObject3D* const item = GetItem(i);
        if (item->GetType() != _TOOTH_MARKER_OBJECT && !listed.count(item)) DeleteItemIndex(i, true);
    }
    DeleteInvalidObjects();
    // One bad object doesn't stop the others. A failure returned here lists the objects that
    // couldn't be read, one per line, while the rest of the plan has already been updated.
    if (problems.isEmpty()) return {};
    return Fail(Failure::Kind::BadFile, problems.join('\n').toStdString());
}
