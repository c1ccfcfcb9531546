/*
 * Writes an object's state to a document and reads it back, with each tag formed from the caller's
 * prefix and a fixed name. There are three sizes of record: the full one with note, deleted flag
 * and owners, the minimal one, and the info one with just texts and kind. Loading a full record
 * first runs the minimal load and then adds the rest. The file methods wrap the full record in a
 * document of its own.
 */
#include "VexelView/scene/TObject3D.h"

static void SaveKind(xVarororAzerudiDocument& document, const QString& prefix, const TObject3D& object) {
    document.SetData(prefix + "OBJECT_TYPE", object.GetType());
    document.SetData(prefix + "OBJECT_SUB_TYPE", object.GetSubType());
}

static void SaveTexts(xVarororAzerudiDocument& document, const QString& prefix, const TObject3D& object) {
    document.SetData(prefix + "OBJECT_NAME", object.GetName());
    document.SetData(prefix + "OBJECT_DISPLAY_TEXT", object.GetRawDisplayText());
}

Status TObject3D::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "SHAPE_POINTS", GetPointCount());
    SaveKind(document, prefix, *this);
    SaveTexts(document, prefix, *this);
    document.SetData(prefix + "OBJECT_NOTE", m_state.Note);
    document.SetData(prefix + "VISIBLE", int(m_state.Visible));
    document.SetData(prefix + "ENABLED", int(m_state.Enabled));
    document.SetData(prefix + "DELETED", int(m_state.Deleted));
    const auto owners = Owners();
    document.SetData(prefix + "OWNER_COUNT", owners.size());
    for (int i = 0; i < owners.size(); ++i) {
        // Owners are stored by the name of their image type, not by pointer or number, so that
        // loading can look the windows up again through the host.
        document.SetData(prefix + QString("OWNER_%1::").arg(i), GetStringFromImageType(owners[i]->GetImageType()));
    }
    // The colour sits under the bare prefix. A full record holds the original colour, a minimal
    // one the current colour. This last write is the one whose result decides between success and
    // failure.
    if (document.SetData(prefix, m_state.OriginalColor) != 0) {
        return Fail(Failure::Kind::Internal, "The object can't be written under " + prefix.toStdString());
    }
    return {};
}

Status TObject3D::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    (void)TObject3D::LoadFromMinXML(document, prefix);  // misses nothing but defaults
    document.GetData(prefix + "OBJECT_NOTE", m_state.Note);
    // The flag passes through an int, as it was written, and starts from the current value for a
    // document without the tag.
    int deleted = m_state.Deleted;
    document.GetData(prefix + "DELETED", deleted);
    m_state.Deleted = deleted;
    int owners = 0;
    document.GetData(prefix + "OWNER_COUNT", owners);
    for (int i = 0; i < owners; ++i) {
        QString type;
        bool known = false;
        // Ends the loop at the first owner that can't be read, so a count of 5 with two entries
        // stops at the third read.
        if (document.GetData(prefix + QString("OWNER_%1::").arg(i), type) != 0) break;
        const TImageType image = GetImageTypeFromString(type, &known);
        // An unknown name also yields a valid image type, so known has to be checked or a wrong
        // window would become an owner.
        if (known) AddOwner(m_host.FindPresenterWindow(image, true));
    }
    // The minimal load has put the record's colour into Color, which for a full record is the
    // original one; both fields now agree.
    m_state.OriginalColor = m_state.Color;
    return {};
}

void TObject3D::SaveMinToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "SHAPE_POINTS", GetPointCount());
    SaveKind(document, prefix, *this);
    SaveTexts(document, prefix, *this);
    document.SetData(prefix + "VISIBLE", int(m_state.Visible));
    document.SetData(prefix + "ENABLED", int(m_state.Enabled));
    document.SetData(prefix, m_state.Color);
}

Status TObject3D::LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    m_loaded = true;
    QString text;
    document.GetData(prefix + "OBJECT_NAME", text);
    SetName(text);
    document.GetData(prefix + "OBJECT_DISPLAY_TEXT", text);
    SetDisplayText(text);
    // Enums and flags are read as ints and converted afterwards. They start from the present
    // state, for tags that an older or smaller record lacks.
    int type = GetType(), subType = GetSubType(), visible = m_state.Visible, enabled = m_state.Enabled;
    document.GetData(prefix + "OBJECT_TYPE", type);
    document.GetData(prefix + "OBJECT_SUB_TYPE", subType);
    document.GetData(prefix + "VISIBLE", visible);
    document.GetData(prefix + "ENABLED", enabled);
    SetType(TObjectType(type));
    SetSubType(TObjectType(subType));
    m_state.Visible = visible;
    m_state.Enabled = enabled;
    document.GetData(prefix, m_state.Color);
    return {};
}

void TObject3D::SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    SaveTexts(document, prefix, *this);
    SaveKind(document, prefix, *this);
}

Status TObject3D::SaveToXMLFile(const QString& path) const {
    if (path.isEmpty()) return Fail(Failure::Kind::BadInput, "There is no file name.");
    xVarororAzerudiDocument document;
    if (const auto written = SaveToXML(document, {}); !written) return written;
    return document.SaveCXml(path);
}

Status TObject3D::LoadFromXMLFile(const QString& path) {
    const auto document = xVarororAzerudiDocument::LoadAuto(path);
    // A document that can't be loaded passes its error on before the object is touched.
    if (!document) return tl::unexpected(document.error());
    return LoadFromXML(*document, {});
}
