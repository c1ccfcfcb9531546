/*
 * Turns a maker's catalogue into a tree of implant entries, and carries single entries into
 * project documents and back. Read hands the catalogue's root to ReadLibrary, which walks the
 * elements in order and recurses for variants and for groups it doesn't know. VisitShared and
 * VisitOthers pair each value with its element name, and WriteData and ReadData both go through
 * them, so a value added there is written and read alike. Take parses catalogue texts, while Pack
 * and Unpack choose a project's encoding by the type of the value. A mesh must stand before its
 * colors in a project, since reading attaches them to it.
 */
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/implants/LibraryDescription.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/io/project/Tuples.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

// A catalogue's file holds plain texts, and variants that inherit what stands before them. A project holds one entry,
// its values in Base64 and its meshes as blocks.

using namespace xSerializeLibrary;

namespace {

// The file name's tag serves catalogues and projects, the mesh's tag projects alone. An empty file
// name marks a body that has a mesh but no file of its own.
struct Body {
    const char *filename, *mesh;
};
/// In the order of ImplantPart.
constexpr Body Bodies[] = {{"MarkerFilename", "MarkerMesh"},
                           {"MarkerCompleteFilename", "CompleteMarkerMesh"},
                           {"SupportFilename", "SupportMesh"},
                           {"ImplantFilename", "ImplantMesh"},
                           {"AbutmentFilename", "AbutmentMesh"},
                           {"ScrewFilename", "ScrewMesh"},
                           {"InterfaceFilename", "InterfaceMesh"},
                           {"AnalogFilename", "AnalogMesh"},
                           {"ModelLabAnalogRetentionFile", "RetentionMesh"},
                           {"", "TessalyMarkerMesh"}};
// A part added without its row stops the build here, but a wrong order of the rows would not.
static_assert(std::size(Bodies) == xImplantLibraryEntry::Parts);

// Pointing to the member lets one loop fill and write the different maps of an entry.
struct RangeSet {
    const char* name;
    std::map<QString, xImplantLibraryEntry::Range> xImplantLibraryEntry::*ranges;
};
constexpr RangeSet RangeSets[] = {{"ScrewAccessParameters", &xImplantLibraryEntry::screwAccess},
                                  {"BorderParameters", &xImplantLibraryEntry::border}};
// In the order of Range's members, because the four values read by these names are put into it by
// position.
constexpr const char* RangeNames[] = {"Value", "MinValue", "MaxValue", "StepValue"};

/// Values that catalogues and projects know by the same names.
template <class Entry, class Visit>
void VisitShared(Entry& e, Visit&& visit) {
    // Entry is const when writing and not const when reading, so one list serves both. Catalogues
    // match these names in any case, projects exactly.
    visit("FilenameImplantGeometry", e.implantGeometryFilename);
    visit("Producer", e.producer);
    visit("SystemName", e.systemName);
    visit("IsWithInterface", e.isWithInterface);
    visit("IsWithRotationLock", e.isWithRotationLock);
    visit("IsScrewRetained", e.isScrewRetained);
    visit("SupportOrientation", e.supportOrientation);
    visit("AnalogOffsetList", e.analogOffsetList);
    visit("EnableBorder", e.enableBorder);
    visit("ExportEncrypted", e.exportEncrypted);
    visit("QKGenuineLibrary", e.genuineLibrary);
    visit("QKGenuinePSALibrary", e.genuinePSALibrary);
    visit("QKTiBaseLibrary", e.tiBaseLibrary);
    visit("PremillAbutmentColliderFilename", e.premillAbutmentColliderFilename);
    visit("AxisOcclusal", e.axisOcclusal);
    visit("RegistrationClickCenter", e.registrationClickCenter);
    visit("AxisAsymmetric", e.axisAsymmetric);
    visit("AxisScrewChannel", e.axisScrewChannel);
    visit("ImplantRotationStep", e.implantRotationStep);
    visit("RotationLockCount", e.rotationLockCount);
    visit("AngulatedScrewChannelDiameter", e.angulatedScrewChannelDiameter);
    visit("AxisScrewChannelMaxUserAngle", e.axisScrewChannelMaxUserAngle);
    visit("AxisScrewChannelMinUserAngle", e.axisScrewChannelMinUserAngle);
    visit("HeightAbutmentLimit", e.heightAbutmentLimit);
    visit("HeightAbutmentPostLimit", e.heightAbutmentPostLimit);
    visit("GingivalMarginDiameterLimit", e.gingivalMarginDiameterLimit);
    visit("GingivalMarginHeightLimit", e.gingivalMarginHeightLimit);
    visit("AngulationAbutmentLimit", e.angulationAbutmentLimit);
    visit("AbutmentExtrusionMaxAngulation", e.abutmentExtrusionMaxAngulation);
}

/// Those that catalogues name otherwise, or not at all.
template <class Entry, class Visit>
void VisitOthers(Entry& e, Visit&& visit) {
    // Catalogues fill some of these by other routes: the platform type comes from
    // OEMSpecificPlatformType, and stockAbutment follows from the tag under which a file is named.
    visit("Level", e.level);
    visit("LibraryType", e.libraryType);
    visit("LibraryFilter", e.libraryFilter);
    visit("Dir", e.dir);
    visit("GeometryType", e.geometryType);
    visit("LibraryIdentifier", e.libraryIdentifier);
    visit("ScrewLibraryIdentifier", e.screwLibraryIdentifier);
    visit("PolygonShape", e.polygonShape);
    visit("PolygonShapeChosen", e.isPolygonShapeChosen);
    visit("AngulatedScrewChannelType", e.angulatedScrewChannelType);
    visit("PlatformType", e.platformType);
    visit("AbutmentType", e.abutmentType);
    visit("StockAbutment", e.stockAbutment);
    visit("ClosedSupport", e.closedSupport);
    visit("InterfaceAbutment", e.interfaceAbutment);
    visit("Material", e.material);
    visit("PremillAbutmentColliderIsDesignConstraint", e.isColliderConstraint);
}

// From a catalogue's texts. What isn't a number leaves the value as it was.

void Take(const QDomElement& element, QString& value) {
    value = element.text();
}
void Take(const QDomElement& element, bool& value) {
    // Unlike a number, a text that isn't understood does change the value: whatever is not "true"
    // or "1" becomes false.
    value = element.text().compare("true", Qt::CaseInsensitive) == 0 || element.text() == "1";
}
void Take(const QDomElement& element, float& value) {
    bool ok = false;
    const float number = element.text().toFloat(&ok);
    // The conversion also accepts texts such as "inf" and "nan", which must not get into the
    // geometry.
    if (ok && std::isfinite(number)) value = number;
}
void Take(const QDomElement& element, std::optional<float>& value) {
    // NaN stands for "nothing taken". That is unambiguous because the overload for plain floats
    // lets no NaN through.
    float number = std::numeric_limits<float>::quiet_NaN();
    Take(element, number);
    if (!std::isnan(number)) value = number;
}
void Take(const QDomElement& element, std::optional<int>& value) {
    bool ok = false;
    const int number = element.text().toInt(&ok);
    if (ok) value = number;
}
void Take(const QDomElement& element, ml::vec3f& value) {
    // A missing child is a null element with an empty text, so its coordinate stays as it was.
    Take(element.firstChildElement("x"), value.x);
    Take(element.firstChildElement("y"), value.y);
    Take(element.firstChildElement("z"), value.z);
}
void Take(const QDomElement& element, std::optional<ml::vec3f>& value) {
    // The coordinates need a vector to be written into. One taken over from the outer entry keeps
    // those that this element doesn't name.
    if (!value) value.emplace();
    Take(element, *value);
}
void Take(const QDomElement& element, xImplantLibraryEntry::Limit& value) {
    // Both ends are needed, otherwise the former limit stays: an element with just a Min of 2
    // changes nothing. The tags are looked for at any depth below the element.
    std::optional<float> least, most;
    Take(element.elementsByTagName("Min").at(0).toElement(), least);
    Take(element.elementsByTagName("Max").at(0).toElement(), most);
    if (least && most) value = {*least, *most};
}

/// Values that aren't whole count as missing.
void Take(const QDomElement& element, std::map<QString, xImplantLibraryEntry::Range>& ranges) {
    // A set in a variant replaces the inherited one as a whole instead of being merged with it.
    ranges.clear();
    for (QDomElement own = element.firstChildElement(); !own.isNull(); own = own.nextSiblingElement()) {
        std::optional<float> values[4];
        // A child that is missing leaves its optional empty, so a range with just a Value is
        // dropped by the check below.
        for (const int i : {0, 1, 2, 3}) Take(own.firstChildElement(RangeNames[i]), values[i]);
        if (std::ranges::all_of(values, &std::optional<float>::has_value))
            ranges[own.tagName()] = {*values[0], *values[1], *values[2], *values[3]};
    }
}

// From a project.

template <class T>
void Unpack(const QDomElement& element, T& value) {
    // The order of the branches matters. QString comes first because it has data() too, and an
    // optional is unwrapped before its content is looked at. The count follows from the sizes: a
    // type of two floats gives 8 / 4 = 2.
    if constexpr (std::is_same_v<T, QString>)
        ReadValue(element, value);
    else if constexpr (requires { value.has_value(); })
        Unpack(element, value ? *value : value.emplace());
    else if constexpr (requires { value.data(); })
        ReadArray(element, value.data(), sizeof(T) / sizeof(*value.data()));
    else
        ReadArray(element, &value);
}
template <class T>
void Pack(QDomDocument& document, QDomElement& parent, const QString& name, const T& value) {
    // The branches must mirror those of Unpack, or values would be written in one form and read in
    // another.
    if constexpr (std::is_same_v<T, QString>) {
        WriteValue(document, parent, name, value);
    } else if constexpr (requires { value.has_value(); }) {
        // An empty optional leaves no element behind, so on reading the value simply isn't
        // touched.
        if (value) Pack(document, parent, name, *value);
    } else if constexpr (requires { value.data(); }) {
        WriteArray(document, parent, name, value.data(), sizeof(T) / sizeof(*value.data()));
    } else {
        WriteArray(document, parent, name, &value, 1);
    }
}

void PackList(QDomDocument& document, QDomElement& parent, const QString& name, const QStringList& texts) {
    // Without texts there is no list element either. Otherwise its name gets an "s", as in
    // "Keywords", which is what ReadData looks for.
    if (texts.isEmpty()) return;
    QDomElement list = AppendParentNode(document, parent, name + "s", texts.size());
    for (const QString& text : texts) WriteValue(document, list, name, text);
}
void UnpackList(const QDomElement& list, QStringList& texts) {
    texts.clear();
    // An empty string is appended first, and its iterator gives ReadValue the place to write to.
    for (QDomElement e = list.firstChildElement(); !e.isNull(); e = e.nextSiblingElement())
        ReadValue(e, texts.insert(texts.end(), QString()).operator*());
}

/// Old projects number them in another way.
std::optional<int> NewAbutmentType(int old) {
    // Turns 0 into 1, 1 into 2 and 2 into 0. Other numbers have no counterpart and give an empty
    // value.
    if (old < 0 || old > 2) return {};
    return (old + 1) % 3;
}

// False means that the project's data are unusable and makes ReadData fail. An array without
// tuples is accepted and leaves the mesh without colors.
bool UnpackColors(const QDomElement& element, xPolyData& mesh, xLoadProject& project) {
    vtkNew<vtkUnsignedCharArray> colors;
    if (!ReadTuples(element, colors, project)) return false;
    if (colors->GetNumberOfTuples() == 0) return true;
    // The colors belong to points, so there must be exactly one tuple for each point of the mesh.
    if (colors->GetNumberOfTuples() != mesh.GetNumberOfPoints()) return false;
    colors->SetName(xArrayNames::Colors);
    mesh.GetPointData()->AddArray(colors);
    return true;
}

}  // namespace

// Fails if the description can't be read, or if no leaf has a marker file, a stock abutment or an
// interface abutment. One such leaf is enough for the whole library.
Result<xImplantLibraryEntry> xImplantLibraryEntry::Read(const QString& folder, TImplantLibraryEntryType type) {
    const auto document = ReadLibraryDescription(folder);
    if (!document)
        return Fail(Failure::Kind::BadFile, "The implant library has no readable description: " + folder.toStdString());
    xImplantLibraryEntry library;
    // Folder and type are set before reading, because variants are copies of the entry and get
    // them that way.
    library.dir = folder;
    library.libraryType = type;
    // The tag of the root itself isn't looked at, so it may have any name.
    library.ReadLibrary(document->documentElement());
    for (const xImplantLibraryEntry* const entry : library.Leaves())
        if (!entry->Filename(ImplantPart::Marker).isEmpty() || entry->stockAbutment || entry->interfaceAbutment)
            return library;
    return Fail(Failure::Kind::BadFile, "The implant library names no scan body: " + folder.toStdString());
}

/// Makers have several names for some bodies, which also tell of what kind these are.
bool xImplantLibraryEntry::TakesFilename(const QString& tag, const QString& text) {
    // Returns whether the tag names a body, which tells ReadLibrary not to search the element for
    // further values. Tags match in any case.
    const auto is = [&](const char* name) { return tag.compare(name, Qt::CaseInsensitive) == 0; };
    if (is("StockAbutmentSupportFileName") || is("ClosedSupportFilename")) {
        // Both tags fill the same support, and just the flag keeps apart which kind it is.
        Filename(ImplantPart::Support) = text;
        (is("ClosedSupportFilename") ? closedSupport : stockAbutment) = true;
        return true;
    }
    if (is("StockAbutmentFileName")) {
        Filename(ImplantPart::Abutment) = text;
        return stockAbutment = true;
    }
    // The row with the empty name can't match here, since an element has a tag.
    for (std::size_t i = 0; i < filenames.size(); ++i)
        if (is(Bodies[i].filename)) {
            filenames[i] = text;
            // A flag that is already set stays set, also when a variant names further files after
            // inheriting it.
            interfaceAbutment = interfaceAbutment || i == static_cast<std::size_t>(ImplantPart::Interface);
            return true;
        }
    return false;
}

/// The entry's own values, and below them its variants.
void xImplantLibraryEntry::ReadLibrary(const QDomElement& element) {
    // The order of the elements counts: a variant gets what stands before it, and values after it
    // reach just this entry and later variants. Elements that nobody knows are read into this same
    // entry, so a Producer inside some wrapper is found as if it stood outside.
    for (QDomElement e = element.firstChildElement(); !e.isNull(); e = e.nextSiblingElement()) {
        const QString tag = e.tagName(), text = e.text();
        if (tag == "ImplantTypeConfig" || tag == "ImplantSubtypeConfig") {
            // The variants read so far are taken out before the copy, or each new variant would
            // contain its elder siblings as its own. They are put back with the new one at the
            // end, which keeps the order of the file.
            auto others = std::exchange(entries, {});
            xImplantLibraryEntry variant = *this;
            ++variant.level;
            variant.ReadLibrary(e);
            others.push_back(std::move(variant));
            entries = std::move(others);
            // The variant has read this element already. Going on would put its values into the
            // outer entry as well.
            continue;
        }
        // Stays true if a branch below takes the tag. The last branch may clear it, and a hit
        // among the shared values sets it again.
        bool isKnown = true;
        if (tag == "Keyword")
            keywords << text;
        else if (tag == "DisplayInformation")
            displayInformations << text;
        else if (tag == "LibraryIdentifier")
            (text.startsWith("XJ") ? libraryIdentifier : screwLibraryIdentifier) = text;
        else if (tag == "GeometryType")
            geometryType = text.compare("conical", Qt::CaseInsensitive) == 0    ? TGeometryType::Conical
                           : text.compare("parallel", Qt::CaseInsensitive) == 0 ? TGeometryType::Parallel
                                                                                : TGeometryType::Internal;
        else if (tag == "OEMSpecificAngulatedScrewChannelType")
            Take(e, angulatedScrewChannelType);
        else if (tag == "OEMSpecificPlatformType")
            Take(e, platformType);
        else if (tag == "ScrewHoleAndBase")
            Take(e, abutmentType);
        else if (const auto* const set = std::ranges::find(RangeSets, tag, &RangeSet::name); set != std::end(RangeSets))
            Take(e, this->*set->ranges);
        else
            isKnown = TakesFilename(tag, text);
        // Goes through the whole list for each element, because the visitor has no way to stop
        // early.
        VisitShared(*this, [&](const char* name, auto& value) {
            if (tag.compare(name, Qt::CaseInsensitive) != 0) return;
            Take(e, value);
            isKnown = true;
        });
        // This attribute may stand on any element, also on one whose text is a value. Without it
        // the flag keeps its inherited state.
        if (const QString constraint = e.attribute("IsDesignConstraint"); !constraint.isEmpty())
            isColliderConstraint = constraint == "1" || constraint.compare("true", Qt::CaseInsensitive) == 0;
        // Makers group their values as they like.
        if (!isKnown) ReadLibrary(e);
    }
}

// Appends one element to the parent and returns it. Without a project the values and file names
// are written, but neither meshes nor colors.
QDomElement xImplantLibraryEntry::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) const {
    QDomElement element = document.createElement("ImplantLibraryEntry");
    parent.appendChild(element);
    const auto pack = [&](const char* name, const auto& value) { Pack(document, element, name, value); };
    VisitOthers(*this, pack);
    VisitShared(*this, pack);
    PackList(document, element, "Keyword", keywords);
    PackList(document, element, "DisplayInformation", displayInformations);
    for (const auto& [set, ranges] : RangeSets) {
        // An empty set gets no element, like an empty list of texts.
        if ((this->*ranges).empty()) continue;
        QDomElement list = AppendParentNode(document, element, set, static_cast<int>((this->*ranges).size()));
        // Writes four floats starting at the first member, so value, least, most and step must
        // stay next to each other in Range.
        for (const auto& [name, range] : this->*ranges) WriteArray(document, list, name, &range.value, 4);
    }
    for (std::size_t i = 0; i < filenames.size(); ++i) {
        // The coded marker has no file name, and an element can't have an empty tag.
        if (*Bodies[i].filename) Pack(document, element, Bodies[i].filename, filenames[i]);
        if (!project || !m_meshes[i]) continue;
        WriteMesh(document, element, Bodies[i].mesh, m_meshes[i].get(), project);
        // The cast gives null if there are no colors or if they are of another type, and then none
        // are written. They follow their mesh because ReadData needs it first.
        if (auto* const colors =
                vtkUnsignedCharArray::SafeDownCast(m_meshes[i]->GetPointData()->GetArray(xArrayNames::Colors)))
            WriteTuples(document, element, QString(Bodies[i].mesh) + "Colors", colors, *project);
    }
    return element;
}

// False comes just from a mesh or colors that can't be read. Elements with unknown names are
// skipped, and without a project so are meshes and colors.
bool xImplantLibraryEntry::ReadData(const QDomElement& element, xLoadProject* project) {
    for (QDomElement e = element.firstChildElement(); !e.isNull(); e = e.nextSiblingElement()) {
        const QString tag = e.tagName();
        const auto unpack = [&](const char* name, auto& value) {
            if (tag == name) Unpack(e, value);
        };
        VisitOthers(*this, unpack);
        VisitShared(*this, unpack);
        // Must come after VisitOthers, which has just filled the stored number in. A 2 from
        // version 1.24.0 becomes 0, while version 1.24.1 already has the new numbering. A negative
        // major version leaves the number alone.
        if (tag == "AbutmentType" && project && project->GetMajorVersion() >= 0 && project->ValidateVersion(1, 24, 0))
            abutmentType = NewAbutmentType(*abutmentType);
        if (tag == "Keywords") UnpackList(e, keywords);
        if (tag == "DisplayInformations") UnpackList(e, displayInformations);
        // If the tag isn't this set's, the inner loop starts at a null element and does nothing. A
        // range is taken if its data hold exactly one, otherwise it is left out without failing
        // the entry.
        for (const auto& [set, known] : RangeSets)
            for (QDomElement own = tag == set ? e.firstChildElement() : QDomElement(); !own.isNull();
                 own = own.nextSiblingElement())
                if (std::vector<Range> ranges; ReadArray(own, ranges) && ranges.size() == 1)
                    (this->*known)[own.tagName()] = ranges.front();
        for (std::size_t i = 0; i < filenames.size(); ++i) {
            unpack(Bodies[i].filename, filenames[i]);
            // Colors whose mesh hasn't been read yet are passed over, since there is nothing to
            // attach them to.
            if (project && m_meshes[i] && tag == QString(Bodies[i].mesh) + "Colors" &&
                !UnpackColors(e, *m_meshes[i], *project))
                return false;
            if (!project || tag != Bodies[i].mesh) continue;
            // Reads into a new mesh and hands it over at the end, so a failure leaves the entry's
            // former mesh in place.
            std::shared_ptr<xPolyData> mesh(MakePolyData());
            if (!ReadMesh(e, mesh.get(), project)) return false;
            m_meshes[i] = std::move(mesh);
        }
    }
    return true;
}
