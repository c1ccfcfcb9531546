/*
 * Writes the plan objects to XML as records numbered without gaps from OBJECT_0, followed by their
 * count, and reads them back. A record that can't be loaded is kept as raw XML in m_unread and
 * appended at the next save, so it survives a round trip. IsSaved decides what gets a number, and
 * SaveToXML and ValidateXMLFile both rely on it to agree about which record belongs to which item.
 */
#include <algorithm>

#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/TObject3DCollection.h"

static QString RecordPath(const QString& prefix, int number) {
    return prefix + QString("OBJECT_%1").arg(number);
}

/// Helpers of the window that come anew with each plan.
static bool IsTransient(TObjectType type) {
    return type == _FLY_CAMERA_OBJECT || type == _THIN_SLAB_OBJECT || type == _SELECTION_OBJECT;
}

bool TObject3DCollection::IsSaved(const TObject3D& item) const {
    const TObjectType type = item.GetType();
    if (IsTransient(type) || type == _SPHERE_INDICATOR_OBJECT || type == _SCULPTING_OBJECT || item.IsDeleted())
        return false;
    // A curve needs two points to have any length; with fewer it is left out.
    const bool curve = type == _NERVE_OBJECT || type == _CPR_CURVE_OBJECT;
    return !curve || item.GetPointCount() >= 2;
}

Status TObject3DCollection::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) {
    // Comes before the loop, as it may shorten the list and mark the plan as modified.
    DeleteInvalidObjects();
    int written = 0;
    for (int i = 0; i < GetItemCount(); ++i) {
        const TObject3D& item = *GetItem(i);
        if (!IsSaved(item)) continue;
        if (const auto saved = item.SaveToXML(document, RecordPath(prefix, written) + "::"); !saved) {
            // Name and error text go into one arg call, which fills both places at once; in
            // separate calls a name containing "%3" would be filled in by mistake.
            return Fail(saved.error().kind, QString("Error saving object: ID=%1 NAME=%2 (%3)")
                                                .arg(written)
                                                .arg(item.GetName(), QString::fromStdString(saved.error().text))
                                                .toStdString());
        }
        ++written;
        m_host.ShowProgress(100 * i / GetItemCount());
    }
    // Kept records get new numbers after the live items: with three items written, the first
    // becomes OBJECT_3 and the count ends at 4 if it is the only one.
    for (int i = 0; i < m_unreadCount; ++i)
        document.CopyBranch(RecordPath(prefix, written++), m_unread, RecordPath({}, i));
    if (document.SetData(prefix + "OBJECTS_COUNT", written) != 0) {
        return Fail(Failure::Kind::Io, "Error saving OBJECTS info!\nPlease check disk space or user rights.");
    }
    m_host.ShowProgress(100);
    return {};
}

// Lists only undeleted implants and pins of the base sub type. They are numbered on their own, so
// a number here needn't match the record in the saved plan.
void TObject3DCollection::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    int written = 0;
    for (const auto& item : m_items) {
        const bool fixture = item->GetType() == _IMPLANT_OBJECT || item->GetType() == _PIN_OBJECT;
        if (!fixture || item->GetSubType() != _BASE_OBJECT || item->IsDeleted()) continue;
        item->SaveInfoToXML(document, RecordPath(prefix, written++) + "::");
    }
    document.SetData(prefix + "OBJECTS_COUNT", written);
}

Status TObject3DCollection::ValidateXMLFile(const xVarororAzerudiDocument& document, const QString& prefix) const {
    QStringList missing;
    int number = 0;
    for (const auto& item : m_items) {
        if (!IsSaved(*item)) continue;
        // The number rises for each saved item, before the STL test, to stay in step with
        // SaveToXML. The list must not have changed since that save.
        const QString file = RecordPath(prefix, number++) + "::IMPLANT::STLFile::";
        if (item->GetSubType() != _STL_OBJECT) continue;
        for (const char* key : {"FileName", "FileSize"}) {
            QString value;
            if (document.GetData(file + key, value) != 0 || value.isEmpty()) missing << file + key;
        }
    }
    if (missing.isEmpty()) return {};
    return Fail(Failure::Kind::Io, "Project Save error at:" + missing.join("\n").toStdString() +
                                       "\nProject was not saved correctly. Please export important STL files manually "
                                       "and contact support!");
}

void TObject3DCollection::KeepRecord(const xVarororAzerudiDocument& document, const QString& path) {
    // The count rises only when the copy worked, so a failed one leaves no gap and its number is
    // used again.
    if (m_unread.CopyBranch(RecordPath({}, m_unreadCount), document, path) == 0) ++m_unreadCount;
}

Status TObject3DCollection::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int count = 0;
    document.GetData(prefix + "OBJECTS_COUNT", count);
    QStringList problems;
    for (int i = 0; i < count; ++i) {
        const QString path = RecordPath(prefix, i);
        if (!document.TagExists(path)) {
            // With a count of 5 and OBJECT_3 absent, this reports 2 missing objects and stops
            // reading.
            problems << QString("%1 objects are missing").arg(count - i);
            break;
        }
        int type = 0, subType = 0;
        document.GetData(path + "::OBJECT_TYPE", type);
        document.GetData(path + "::OBJECT_SUB_TYPE", subType);
        // Skipped without being kept, so an old record of this kind is gone after the next save.
        if (IsTransient(TObjectType(type))) continue;
        TObject3D* item = AddObject(TObjectType(type), TObjectType(subType));
        const Status loaded = item ? item->LoadFromXML(document, path + "::")
                                   : Fail(Failure::Kind::NotFound, "Unknown kind " + std::to_string(type));
        if (loaded) {
            item->SetMode(_IDLE_MODE);
            if (item->IsValid()) item->EndDraw();
            continue;
        }
        problems << QString("Error loading object: ID=%1 (%2)").arg(i).arg(QString::fromStdString(loaded.error().text));
        KeepRecord(document, path);
        // Destroys the half-loaded item directly, as its record has just been kept.
        if (item) Destroy(GetItemIndex(item));
    }
    DeleteInvalidObjects();
    // Must follow DeleteInvalidObjects, whose deletions mark the plan as modified.
    SetModified(false);
    if (problems.isEmpty()) return {};
    // A failure here still leaves the objects that did load in the collection.
    return Fail(Failure::Kind::BadFile, problems.join("\n").toStdString());
}

Status TObject3DCollection::LoadFromMinimalXML(const xVarororAzerudiDocument&, const QString&) {
    return {};
}
