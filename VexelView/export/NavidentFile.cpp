/*
 * Writes a plan as a folder of STL meshes, a planning.xml, the raw images and a content.xml with
 * checksums, and can pack and encrypt that folder. CaseWriter keeps a fixed order: while the
 * planning text grows in memory, canals and implants already put their meshes on disk; then come
 * bone, planning, images and contents. m_files collects the names for the contents and helps to
 * keep the implants' names distinct. m_done holds the first failure, after which Put and PutImages
 * write nothing more.
 */
#include "VexelView/export/NavidentFile.h"

#include <QDateTime>
#include <QTemporaryDir>
#include <QXmlStreamWriter>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/ExportFrame.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/WriteFile.h"

using ml::vec3d;

namespace {

QString Text(const vec3d& v) {
    // Six significant digits, not six decimals: 123.45678 becomes 123.457.
    return QString("%1 %2 %3").arg(v.x, 0, 'g', 6).arg(v.y, 0, 'g', 6).arg(v.z, 0, 'g', 6);
}

QString Now() {
    return QDateTime::currentDateTime().toString("yyyy-MM-ddTHH:mm:ss");
}

/// Elements below each other. The document ends with the writer.
class Xml : public QXmlStreamWriter {
public:
    Xml(QByteArray& out, const char* root) : QXmlStreamWriter(&out) {
        setAutoFormatting(true);
        writeStartDocument();
        writeStartElement(root);
        writeAttribute("version", "1.0");
    }
    // Closes the elements that are still open, so callers may leave them so. The byte array is
    // whole only once the writer is gone, which is why each writer lives in a block of its own.
    ~Xml() { writeEndDocument(); }
};

class CaseWriter {
public:
    CaseWriter(const NavidentCase& plan, const QString& folder)
        : m_plan(plan), m_folder(folder), m_unit(plan.volume.GetDataSpacing()) {
        const std::array<double, 3>& step = plan.volume.GetRawSpacing();
        // The zero point of the file's frame: half a voxel step past Origin() along each axis,
        // 0.15 mm for a step of 0.3.
        m_corner = vec3d(plan.volume.Origin().v) + vec3d(step[0], step[1], step[2]) / 2;
        // With the plain unit vectors as axes m_frame shifts points but doesn't turn them.
        m_frame = ExportFrame::Standing(m_corner, {vec3d(1, 0, 0), vec3d(0, 1, 0), vec3d(0, 0, 1)});
    }

    Status Write(Job& job) {
        QByteArray planning;
        {
            Xml xml(planning, "planning");
            WriteHead(xml);
            WriteNerve(xml, FindNerve(_LEFT_NERVE_OBJECT), "nerveL");
            WriteNerve(xml, FindNerve(_RIGHT_NERVE_OBJECT), "nerveR");
            xml.writeStartElement("treatment");
            xml.writeStartElement("ctdata");
            xml.writeTextElement("level", QString::number(m_plan.level));
            xml.writeTextElement("window", QString::number(m_plan.window));
            xml.writeEndElement();
            WriteCurve(xml);
            // This element and "treatment" around it stay open on purpose; the end of the block
            // closes both.
            xml.writeStartElement("implants");
            for (const TObject3D* const item : m_plan.items.AllItems())
                if (const auto* const implant = dynamic_cast<const TImplant*>(item);
                    implant && !implant->IsDeleted() && implant->GetType() == _IMPLANT_OBJECT)
                    WriteImplant(xml, *implant);
        }
        if (m_plan.bone && m_plan.bone->GetPolyObjectVTK())
            Put("bone.stl", Stl(*m_plan.bone->GetPolyObjectVTK(), m_frame));
        // A cancel is looked for only between the large steps. Files written by then stay in the
        // folder, which belongs to the caller.
        if (job.IsCancelled()) return Cancelled();
        // Its place in the list is the first.
        const QStringList others = std::exchange(m_files, {});
        // It can't be written sooner: its text is whole only after the last implant, and by then
        // the meshes have put their names in the list. That is why they were taken out above and
        // come back below.
        Put("planning.xml", planning);
        m_files += others;
        PutImages();
        if (job.IsCancelled()) return Cancelled();
        return m_done ? PutContents() : m_done;
    }

private:
    const TNerve* FindNerve(TObjectType side) const {
        // The first item of that side which isn't deleted decides. If it isn't a TNerve the result
        // is null, and WriteNerve then leaves the element out.
        for (const TObject3D* const item : m_plan.items.AllItems())
            if (!item->IsDeleted() && item->GetSubType() == side) return dynamic_cast<const TNerve*>(item);
        return nullptr;
    }
    vec3d InFile(const VolumePoint& point) const { return m_frame.Point(vec3d(m_plan.volume.Convert3D_mm(point).v)); }
    QByteArray Stl(const TPolyObjectVTK& body, const ExportFrame& frame) const {
        return frame.Place(body.InPatient(m_plan.volume)).ToStl();
    }
    void Put(const QString& name, const QByteArray& content) {
        if (m_done) m_done = WriteFile(m_folder + '/' + name, content);
        // The name goes in even when nothing was written, so later implants are still compared
        // with it. After a failure PutContents doesn't run, so the name is never looked up on
        // disk.
        m_files << name;
    }

    void WriteHead(Xml& xml) const {
        const TRawData& volume = m_plan.volume;
        QStringList name = volume.PatientName.split('^');
        // Without a '^' two spaces are tried as the separator. A split gives at least one piece,
        // so name[0] exists, and value(1) is an empty text when there is no second piece.
        if (name.size() == 1) name = volume.PatientName.split("  ");
        xml.writeTextElement("title", "Qt Project");
        xml.writeStartElement("planningsoftware");
        xml.writeTextElement("name", "Quvero5");
        xml.writeTextElement("version", "5.0");
        xml.writeTextElement("exportdate", Now());
        xml.writeEndElement();
        xml.writeStartElement("caseidentification");
        xml.writeTextElement("id", m_plan.id.isEmpty() ? volume.PatientId : m_plan.id);
        xml.writeTextElement("patientfirstname", name[0]);
        xml.writeTextElement("patientlastname", name.value(1));
        xml.writeEndElement();
    }
    void WritePoints(Xml& xml, const TCurveSource& curve) const {
        for (const VolumePoint& point : curve.Points()) xml.writeTextElement("controlpoint", Text(InFile(point)));
    }
    void WriteNerve(Xml& xml, const TNerve* nerve, const QString& name) {
        if (!nerve || !nerve->GetPolyObject()) return;
        // Found by the program alone it isn't what a drill may be led by.
        if (nerve->IsProposed() && m_done)
            m_done = Fail(Failure::Kind::BadInput, "Look at the nerve canals that the program has found first.");
        // A proposed canal has only set m_done. The text goes on being built, but Put writes no
        // more files and Write returns that failure in the end, unless the job is cancelled first.
        xml.writeStartElement(name);
        xml.writeTextElement("radius", QString::number(nerve->GetDiameter() / 2, 'g', 6));
        WritePoints(xml, *nerve->GetSpline());
        xml.writeEndElement();
        Put(name + ".stl", Stl(*nerve->GetPolyObject(), m_frame));
    }
    void WriteCurve(Xml& xml) const {
        const TCPRCurve* const curve = FindCurrentCPR(m_plan.items);
        if (!curve) return;
        xml.writeStartElement("reslicecurve");
        // Either way the points are written in the file's millimetres, through InFile. Without a
        // current curve the whole element is missing.
        WritePoints(xml, curve->GetSpline() ? *curve->GetSpline() : curve->InputSpline());
        xml.writeEndElement();
    }
    /// The implant's file has its top in the middle and its axis along x.
    void WriteImplant(Xml& xml, const TImplant& implant) {
        const TImplantInfo& info = implant.GetImplantInfo();
        // A slash in the name would point into another folder. Two implants named 36 get
        // 36_Implant.stl and _36_Implant.stl, while the "tooth" attribute keeps the name as it is.
        QString file = implant.GetName().replace('/', '-') + "_Implant.stl";
        while (m_files.contains(file)) file.prepend('_');
        const ItemPose& pose = implant.Pose();
        const vec3d axis(pose.Axis.v), up(pose.Up.v), top(m_plan.volume.Convert3D_mm(implant.GetTopOfImplantPoint()).v);
        xml.writeStartElement("implant");
        xml.writeAttribute("tooth", implant.GetName());
        xml.writeAttribute("articleid", QString::fromStdString(info.sellingCode));
        xml.writeTextElement("manufacturer", QString::fromStdString(info.manufacturerName));
        xml.writeTextElement("implantname", QString::fromStdString(info.modelName));
        xml.writeTextElement("implantdiameter", QString::number(implant.Diameter(), 'g', 6));
        xml.writeTextElement("implantlength", QString::number(implant.Length(), 'g', 6));
        xml.writeStartElement("implantposition");
        // Directions don't need m_frame, as it turns nothing. They are scaled by the data spacing
        // instead: (0, 0, 1) at a spacing of 0.3 is written as 0 0 0.3.
        xml.writeTextElement("zaxis", Text(axis * m_unit));
        xml.writeTextElement("yaxis", Text(up * m_unit));
        xml.writeTextElement("origin", Text(m_frame.Point(top)));
        xml.writeEndElement();
        xml.writeTextElement("filename", file);
        xml.writeEndElement();
        // The mesh is stored around its own zero point, and the "origin" element above tells where
        // that point lies in m_frame. Both must come from the same top, or the implant would stand
        // in the wrong place.
        if (implant.GetPolyObjectVTK())
            Put(file, Stl(*implant.GetPolyObjectVTK(), ExportFrame::Standing(top, {axis, up, vec3d(pose.Third().v)})));
    }
    void PutImages() {
        const auto& dims = m_plan.volume.GetRawDims();
        const auto& step = m_plan.volume.GetRawSpacing();
        const QString head = QString("IMAGE_SIZE %1 %2 %3\n").arg(dims[0]).arg(dims[1]).arg(dims[2]) + "VOXEL_SIZE " +
                             Text({step[0], step[1], step[2]}) + "\nDATE_OF_SCAN " + Now().left(10) +
                             "\nMANUFACTURER QuveroExport\nMACHINE_TYPE QuveroExport\nIMAGEDATA\n";
        const QByteArray text = head.toLatin1();
        const auto voxels = m_plan.volume.GetMainImageArray();
        // Head and voxels are two views written one after the other, so the volume needn't be
        // copied into one buffer; text must outlive the call. The voxels go out as they lie in
        // memory, right after the IMAGEDATA line.
        const std::span<const char> pieces[]{{text.constData(), std::size_t(text.size())},
                                             {reinterpret_cast<const char*>(voxels.data()), voxels.size_bytes()}};
        if (m_done) m_done = WriteFile(m_folder + "/dvt.bin", pieces);
        m_files << "dvt.bin";
    }
    Status PutContents() {
        QByteArray contents;
        {
            Xml xml(contents, "contents");
            xml.writeTextElement("creationdate", Now());
            xml.writeStartElement("files");
            for (const QString& file : m_files) {
                xml.writeStartElement("file");
                xml.writeAttribute("path", file);
                const std::string path = (m_folder + '/' + file).toStdString();
                // The sum is taken from the file on disk, so each listed file must be finished by
                // now. For the same reason content.xml isn't in its own list.
                xml.writeTextElement("checksum", QString::fromStdString(CryptoUtil::getFileHash(path).hash));
                xml.writeEndElement();
            }
        }
        return WriteFile(m_folder + "/content.xml", contents);
    }

    const NavidentCase& m_plan;
    const QString m_folder;
    const double m_unit;
    vec3d m_corner;
    ExportFrame m_frame;
    QStringList m_files;
    Status m_done;
};

}  // namespace

Status NavidentCase::WriteTo(const QString& folder, Job& job) const {
    // Left would be right in the patient's mouth.
    if (!StudyPlace::Of(volume).IsKnown())
        return Fail(Failure::Kind::BadInput, "The images were mirrored since the study was read.");
    return CaseWriter(*this, folder).Write(job);
}

Status NavidentCase::Pack(const QString& file, const QString& password, Job& job) const {
    const QTemporaryDir folder, packed;
    // The archive lies in a second folder, so it can't be packed into itself. Both folders, and
    // with them the unencrypted plan, are deleted when Pack returns.
    const std::string archive = packed.filePath("case").toStdString();
    if (Status written = WriteTo(folder.path(), job); !written) return written;
    const auto type = ArchiveUtil::ArchiveType::TarGz;
    // Evaluated from left to right, so a cancel after the packing skips the encryption. The return
    // asks the job again, to tell a cancel from a failure.
    if (!ArchiveUtil::archiveFilesInFolder(type, folder.path().toStdString(), archive, {}) || job.IsCancelled() ||
        !CryptoUtil::encryptFileAes256(archive, file.toStdString(), password.toStdString(),
                                       CryptoUtil::KeyHashAlgorithm::MD5))
        return job.IsCancelled()
                   ? Cancelled()
                   : Fail(Failure::Kind::Io, "There was a problem with exporting, please contact support!");
    return {};
}
