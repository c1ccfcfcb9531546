/*
 * Copies image files into the storage of a database and prepares the rows that list them. Run
 * passes the files to Take through ForEach; each call writes to its own slot of m_images, and
 * m_mutex guards the set of targets already taken. List then goes over the slots, reports what
 * became of each image and adds rows for new images, studies and series to a DatabaseChange. Near
 * uses the same slots to judge which study a folder belongs to. Both work on what Run has left
 * behind.
 */
#include "VexelOpen/study/import/ImageImport.h"

#include <QDate>
#include <QRegularExpression>
#include <QSet>

#include "VexelOpen/study/ForEach.h"
#include "VexelOpen/study/TDImage.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/dcmOpen.h"
#include "VexelOpen/study/dicom/DicomElements.h"
#include "VexelOpen/study/dicom/DicomFile.h"
#include "VexelOpen/study/dicom/DicomHeader.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/series/SliceStack.h"
#include "foundation/study/TStudy.h"

namespace {

/// Headers write a name as "Doe^John", people as "doe, john".
QString Plain(QString name) {
    // Both spellings become "doe john", since a run of separators turns into a single space.
    return name.replace(QRegularExpression("[\\^,=\\s]+"), " ").trimmed().toLower();
}

// An empty value says nothing about a person, so it doesn't count as a difference.
bool Differ(const QString& a, const QString& b) {
    return !a.isEmpty() && !b.isEmpty() && a != b;
}

// With neither number nor name, the study's identifier stands in for the person. Otherwise the
// birth date is added, so that two people with the same name and number stay apart.
QString PatientOf(const ImageDicomData& header) {
    const QStringList person = {header.patientId, Plain(header.patientName)};
    return person.join("").isEmpty() ? header.studyInstanceUid : person.join('\n') + '\n' + header.patientBirthDate;
}

/// Also of an image that can't be used.
QString PatientOf(const QString& path) {
    // Needs only the elements, so a file with a broken image can still tell Near whose it is. The
    // result is empty if they can't be read either.
    const Result<DicomElements> elements = DicomElements::Read(path);
    return elements ? PatientOf(ReadHeader(*elements, {})) : QString();
}

bool IsAxial(const ImageDicomData& header) {
    const Vec normal = NormalOf(header);
    // The normal must point along z more than along x or y, so tilted slices pass up to a point:
    // (0, 0.5, 0.87) is axial, (0, 0.8, 0.6) isn't.
    return std::abs(normal[2]) > std::max(std::abs(normal[0]), std::abs(normal[1]));
}

/// A compressed image can only be trusted after a try.
Status TryToUnpack(const DicomFile& file) {
    if (!file.isCompressed()) return {};
    const std::size_t pixels = file.header().FrameSamples();
    try {
        // Only the first frame is tried, and its samples are thrown away at once. Colours need
        // three bytes for each pixel.
        DicomFile::Frames frames(file);
        if (!file.format().IsGrey()) return frames.Colours(0, std::vector<std::uint8_t>(pixels * 3).data());
        return frames.Grey(0, std::vector<std::int16_t>(pixels).data());
    } catch (const std::bad_alloc&) {
        // Running out of memory becomes an error of this one file, so the exception doesn't leave
        // the function.
        return Fail(Failure::Kind::BadFile, "The image is too large.");
    }
}

/// A power cut may have left a listed file empty.
bool IsSound(const QString& path) {
    const Result<DicomFile> file = DicomFile::Open(path);
    return file && TryToUnpack(*file);
}

/// Sets what the row doesn't say yet; what a user has entered stays.
void Fill(DatabaseRow& edit, const DatabaseRow& known, const QString& key, const QString& value) {
    // Without a known row each key is written, even an empty one. With one, a value goes only into
    // a gap: an empty patient_sex takes "F", but "M" stays.
    if (known.isEmpty() || (known.value(key).isEmpty() && !value.isEmpty())) edit.setKeyValue(key, value);
}

}  // namespace

ImageImport::ImageImport(const TDatabase& database, const ImportRequest& request, StorageFiles& storage)
    : m_database(database), m_request(request), m_storage(storage) {}

Status ImageImport::Run(const std::vector<SourceFile>& files, Job& job) {
    // Sized before the work starts, because Take gets references into the vector, which must not
    // move meanwhile.
    m_images.resize(files.size());
    return ForEach(
        files.size(), [&](std::size_t i) { return Take(files[i].path, m_images[i]); }, job);
}

// Settles the state of one image. Only a folder or copy that fails is returned as an error; a
// refused file or another patient's image is noted in `image` and counts as success.
Status ImageImport::Take(const QString& path, Image& image) {
    image.path = path;
    const Result<DicomFile> file = DicomFile::Open(path);
    const Status sound = file ? TryToUnpack(*file) : Status(tl::unexpected(file.error()));
    if (!sound) {
        image.state = Image::State::Refused;
        image.reason = QString::fromStdString(sound.error().text);
        image.patient = PatientOf(path);
        return {};
    }
    image.header = file->header();
    image.patient = PatientOf(image.header);
    // Comes after `patient` is set, so Near still takes the images left out here into account.
    if (m_request.onlyAxial && !IsAxial(image.header)) return {};
    if (IsOtherPatient(image.header)) {
        image.state = Image::State::OtherPatient;
        image.reason = "The image belongs to another patient: " + image.header.patientName;
        return {};
    }
    image.ids = ImageIds::Of(image.header, path, m_request.targetStudy, m_request.scanType);
    const QString folder = m_database.folder() + "/Storage/" + image.ids.study + "/" + image.ids.series;
    const QString target = folder + "/" + image.ids.fileName;
    const bool isListed = m_database.loadDataDom(image.ids.study, image.ids.series, image.ids.fileName);
    image.state = isListed ? Image::State::Known : Image::State::Added;
    {
        const std::lock_guard guard(m_mutex);
        // Two files of one import can lead to the same target. The first to get the lock copies
        // it; the others count as known, so they neither write to the same file nor get a second
        // row.
        if (m_taken.contains(target)) {
            image.state = Image::State::Known;
            return {};
        }
        m_taken.insert(target);
    }
    // A listed image whose stored file no longer opens or unpacks is copied again. It stays Known,
    // so List adds no row for it and the counts don't grow.
    if (isListed && IsSound(target)) return {};
    if (Status made = StorageFiles::MakeFolder(folder); !made) return made;
    return m_storage.Copy(path, target);
}

bool ImageImport::IsOtherPatient(const ImageDicomData& header) const {
    // Without a target study there is nobody to compare the image with.
    if (m_request.targetStudy.isEmpty() || m_request.acceptOtherPatient) return false;
    const DatabaseRow study = m_database.returnStudyDom(m_request.targetStudy);
    // One difference is enough: the same number and name with another birth date make another
    // patient.
    return Differ(study.value("patient_id_num"), header.patientId) ||
           Differ(Plain(study.value("patient_name")), Plain(header.patientName)) ||
           Differ(study.value("patient_dob"), header.patientBirthDate);
}

/// Images that share a study or a series, in the order in which they were found.
struct ImageImport::Groups {
    // Points into m_images, so a group is valid only as long as that vector isn't resized.
    struct Group {
        const Image* image;
        int frames;
    };
    std::vector<Group> all;
    // Holds indexes, not pointers, since `all` moves its elements as it grows.
    QHash<QString, std::size_t> places;

    /// True for the first image of a group.
    bool Add(const QString& key, const Image& image) {
        const auto known = places.find(key);
        if (known != places.end()) {
            // Counts frames, not files: a file of 60 frames and one of a single frame make 61.
            all[*known].frames += image.header.dimensions[2];
            return false;
        }
        places.insert(key, all.size());
        all.push_back({&image, image.header.dimensions[2]});
        return true;
    }
};

void ImageImport::List(DatabaseChange& change, ImportReport& report) const {
    Groups studies, series;
    for (const Image& image : m_images) {
        switch (image.state) {
            case Image::State::Skipped:
                continue;
            case Image::State::Known:
                ++report.known;
                continue;
            case Image::State::OtherPatient:
                // A name is listed once however many images it has, but each image goes on to the
                // refused ones with its reason.
                if (!report.otherPatients.contains(image.header.patientName))
                    report.otherPatients << image.header.patientName;
                [[fallthrough]];
            case Image::State::Refused:
                report.refused.push_back({image.path, image.reason});
                continue;
            case Image::State::Added:
                break;
        }
        ++report.images;
        if (studies.Add(image.ids.study, image)) report.studies << image.ids.study;
        series.Add(image.ids.study + image.ids.series, image);
        // Overwritten by each added image, so the report ends up with the study and series of the
        // last one.
        report.studyId = image.ids.study;
        report.seriesId = image.ids.series;

        DatabaseRow row;
        row.setKeyValue("study_instance_UID", image.ids.study);
        row.setKeyValue("series_instance_UID", image.ids.series);
        row.setKeyValue("image_filename", image.ids.fileName);
        row.setKeyValue("image_instance_number", QString::number(image.header.instanceNumber.toInt()));
        row.setKeyValue("image_type", "");
        row.setKeyValue("image_comment", image.header.imageComments);
        row.setKeyValue("image_datetime", "");
        change.addNodeToDom(row);
    }
    // Numbers go on from the unnamed patients already there: with two in the database the next is
    // Unknown-patient3.
    int unknown = 1;
    for (const TStudy& study : m_database.loadStudyData("*"))
        if (study.returnValue("patient_name").startsWith("Unknown-patient")) ++unknown;
    // Studies and series wait until the loop is over, because only then are their frames fully
    // counted. The first image of a group supplies its texts.
    for (const Groups::Group& group : studies.all) ListStudy(*group.image, group.frames, unknown, change);
    for (const Groups::Group& group : series.all) ListSeries(*group.image, group.frames, change);
}

void ImageImport::ListStudy(const Image& image, int frames, int& unknown, DatabaseChange& change) const {
    TStudy study;
    TSeries series;
    TDImage unused;
    ParseDicomFileToObjects(image.header, study, series, unused);
    const DatabaseRow known = m_database.returnStudyDom(image.ids.study);
    // Invented names are only for new studies with neither name nor number. `unknown` goes up
    // after both texts have used it, so they share a number and the next such study gets another.
    if (known.isEmpty() && Plain(image.header.patientName).isEmpty() && image.header.patientId.isEmpty()) {
        study.setValue("patient_name", "Unknown-patient" + QString::number(unknown));
        study.setValue("patient_id_num", "-unknown-ID-" + QString::number(unknown++));
    }
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", image.ids.study);
    for (const char* key : {"study_instance_UID_real", "patient_name", "study_ref_phy_name", "study_modalities",
                            "patient_id_num", "patient_dob", "patient_address", "patient_sex", "study_description",
                            "study_datetime", "study_accession_no", "study_code", "study_inst_name", "study_comment"})
        Fill(row, known, key, study.returnValue(key));
    // Adds to what is listed: 120 known and 30 new frames give 150. Known images never get into a
    // group, so importing them again doesn't count them twice.
    row.setKeyValue("images_count", QString::number(known.value("images_count").toInt() + frames));
    row.setKeyValue("import_date", QDate::currentDate().toString("yyyyMMdd"));
    // Written only with a new row, while import_date moves on with each import.
    if (known.isEmpty()) row.setKeyValue("created_at", QDate::currentDate().toString("yyyyMMdd"));
    change.addNodeToStdDom(row);
}

void ImageImport::ListSeries(const Image& image, int frames, DatabaseChange& change) const {
    TStudy unused;
    TSeries series;
    TDImage unusedImage;
    ParseDicomFileToObjects(image.header, unused, series, unusedImage);
    // Replaces the description from the header, but Fill still keeps one that the database already
    // has.
    if (!m_request.scanType.isEmpty()) series.description = m_request.scanType;
    const DatabaseRow known = m_database.returnSeriesDom(image.ids.study, image.ids.series);
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", image.ids.study);
    row.setKeyValue("series_instance_UID", image.ids.series);
    for (const char* key : {"series_instance_UID_real", "series_type", "series_description", "series_code",
                            "series_datetime", "series_modality", "series_thickness", "series_spacing",
                            "project_filename", "body_part_examined", "protocol_name", "series_comment"})
        Fill(row, known, key, series.returnValue(key));
    row.setKeyValue("images_count", QString::number(known.value("images_count").toInt() + frames));
    change.addNodeToSerDom(row);
}

// Finds the study of a folder through the images that share the longest part of its path. A longer
// match discards what shorter ones have said. If images of different patients share that longest
// part, the result is empty.
ImageImport::Neighbour ImageImport::Near(const QString& folder) const {
    const QString place = folder + '/';
    Neighbour near;
    QString patient;
    int longest = -1;
    bool isClear = false;
    for (const Image& image : m_images) {
        if (image.patient.isEmpty()) continue;
        // Cut back to the last slash, so that only whole folders count: /a/scan1/ and
        // /a/scan2/x.dcm agree up to "scan", but what they share is /a, with `common` at 2.
        const auto end = std::mismatch(place.begin(), place.end(), image.path.begin(), image.path.end()).first;
        const int common = place.left(static_cast<int>(end - place.begin())).lastIndexOf('/');
        if (common < longest) continue;
        if (common > longest) {
            near = {};
            patient = image.patient;
            isClear = true;
        }
        longest = common;
        // Once two patients have met at this depth it stays unclear, until a longer match starts
        // afresh.
        isClear = isClear && patient == image.patient;
        // Sure if the image lies in the folder or below it, or directly in the folder that both
        // share.
        near.isSure = near.isSure || common == folder.size() || image.path.lastIndexOf('/') == common;
        const bool isFiled = image.state == Image::State::Added || image.state == Image::State::Known;
        // Images that weren't filed count for the comparison of patients above but have no study
        // to offer. The first filed one at this depth names it.
        if (!isFiled || !near.study.isEmpty()) continue;
        near.study = image.ids.study;
        near.patientName = image.header.patientName;
    }
    // Studies that this program has exported keep their projects apart from the images.
    static const QStringList own = {"Projects", "SavedImages", "Documents"};
    // Looks at the first folder below the shared one: with images in /exp/Images, the folder
    // /exp/Projects/7 gives "Projects".
    near.isSure = near.isSure || own.contains(place.mid(longest + 1).section('/', 0, 0));
    return isClear ? near : Neighbour();
}
