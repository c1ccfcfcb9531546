/*
 * Keeps named view directions in a project of their own, as an XML document and a binary block.
 * Saving packs the views into the block and notes its number and the count of views in the XML;
 * loading follows that number back and reads as many entries as were counted. Write and Read of
 * the entries must stay in step, since nothing in the block tells where a field begins.
 */
#include "VexelView/project/CustomViewFile.h"

#include <QDataStream>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelView/views/CustomViews.h"

namespace {

constexpr TMode kMode = TMode(27);
const QString kName = "CustomViews";

/// Texts with their length before them, numbers as they lie in memory.
class Entries {
public:
    explicit Entries(QByteArray* bytes, QIODevice::OpenMode mode) : m_stream(bytes, mode) {
        // QDataStream starts out big-endian; set here, the order is the same for writing and
        // reading.
        m_stream.setByteOrder(QDataStream::LittleEndian);
    }
    void Write(const QString& name, const CustomViews::Orientation& view) {
        const QByteArray text = name.toUtf8();
        // The name goes in twice, then a 0. For "Left" that is 4 bytes of length and 4 of text,
        // twice, and 4 for the number: 20 bytes before the vectors. Read must take all three to
        // reach the vectors, though it uses just the first text.
        m_stream << text << text << qint32(0);
        for (const VolumeVector& vector : {view.ViewUp, view.DirectionOfProjection})
            for (const double value : vector.v) m_stream << value;
    }
    bool Read(QString& name, CustomViews::Orientation& view) {
        QByteArray key, text;
        qint32 mode = 0;
        m_stream >> key >> text >> mode;
        for (VolumeVector* const vector : {&view.ViewUp, &view.DirectionOfProjection})
            for (double& value : vector->v) m_stream >> value;
        name = QString::fromUtf8(key);
        // One look at the end is enough: once a read fails, the stream keeps that status through
        // those that follow.
        return m_stream.status() == QDataStream::Ok;
    }

private:
    QDataStream m_stream;
};

}  // namespace

Status SaveCustomViews(const QString& folder, const CustomViews& views) {
    xSaveProject project(folder, kName, kMode, false);
    if (const Status opened = project.Open(); !opened) return opened;
    QByteArray bytes;
    Entries entries(&bytes, QIODevice::WriteOnly);
    for (const auto& [name, view] : views.All()) entries.Write(name, view);

    QDomDocument document;
    xSerializeLibrary::CreateProcessingInstruction(document);
    QDomElement root = document.createElement("CustomViewDatabase");
    document.appendChild(root);
    root.setAttribute("Version", "0.0.0");
    root.setAttribute("Count", int(views.All().size()));
    root.setAttribute("SerializedSize", bytes.size());
    // The block has to be added before the document is written, because the document names it by
    // the number returned here.
    const long long block = project.AddArray(bytes.constData(), bytes.size());
    xSerializeLibrary::WriteArray(document, root, "SerializedData", &block, 1);
    project.AddProject(document.toByteArray(1));
    return project.Close();
}

Status LoadCustomViews(const QString& folder, CustomViews& views) {
    xLoadProject project(folder, kName, kMode);
    if (!project.Exists()) return {};
    const auto damaged = [] { return Fail(Failure::Kind::BadFile, "The named views of the patient can't be read."); };
    if (!project.Open(false)) return damaged();
    const auto document = ReadXml(project.GetProjectBuffer());
    if (!document) return damaged();
    const QDomElement root = document->firstChildElement("CustomViewDatabase");
    long long block = -1;
    xSerializeLibrary::ReadArray(root.firstChildElement("SerializedData"), &block);
    const auto data = project.LoadArray(block);
    if (!data || !root.hasAttribute("Count")) return damaged();
    QByteArray bytes(data->data(), int(data->size()));
    Entries entries(&bytes, QIODevice::ReadOnly);
    // A count that isn't a number becomes 0 and reads nothing. When an entry is damaged, those
    // before it are already in `views`.
    for (int i = root.attribute("Count").toInt(); i > 0; --i) {
        QString name;
        CustomViews::Orientation view;
        if (!entries.Read(name, view)) return damaged();
        views.Insert(name, view);
    }
    return {};
}
