/*
 * Turns the content of a document into XML below a project's root and back. Read walks the root's
 * children once, ReadElement hands each to the reader for its tag, and elements that no reader
 * knows are kept as XML copies. When all is read, the blocks of those copies are fetched into
 * m_blocks, and Write gives them back to the project along with the copies. Selections are written
 * last within their lists and resolved only after the whole list is read.
 */
#include "VexelCAD/document/DocumentContent.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/document/xMeasures.h"

using namespace xSerializeLibrary;

namespace {

/// A workflow that this program doesn't know. It holds its place in the list, so that selections stay right.
class UnknownReconstruction : public xReconstructionBase {
public:
    explicit UnknownReconstruction(const QDomElement& element)
        : xReconstructionBase(element.tagName()), m_element(m_keeper.importNode(element, true).toElement()) {
        // The element itself is written back whole; these copies serve the rest of the document.
        // The number counts in GetLastReconstructionId and in the order of GetSaved, and type and
        // step let Write recognise the active step.
        ReadArray(element.firstChildElement("Id"), &m_id);
        ReadArray(element.firstChildElement("Type"), &m_type);
        ReadArray(element.firstChildElement("WizardStep"), &m_wizardStep);
        ReadString(element.firstChildElement("Name"), m_name);
    }
    // The whole element counts as unknown, so Read fetches the blocks it refers to as well.
    std::vector<QDomElement> GetUnknownElements() const override { return {m_element}; }
    /// Which objects belong to it can't be told; they stay when it is deleted.
    bool ContainsObject(int) const override { return false; }
    std::vector<xObjectsSubGroup> GetReconstructionObjects(bool) const override { return {}; }
    bool ReadOnElement(QDomElement&, xLoadProject*) override { return true; }
    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject*) override {
        // A copy goes out and the kept element stays, so the same content can be written more than
        // once.
        return parent.appendChild(document.importNode(m_element, true)).toElement();
    }

private:
    // Must be declared before m_element: members are initialised in this order, and m_element is
    // imported through it.
    QDomDocument m_keeper;
    QDomElement m_element;
};

/// Those that are saved, by their numbers.
template <class List>
auto GetSaved(const List& list) {
    std::vector<decltype(list.front().get())> saved;
    for (const auto& entry : list)
        if (!entry->GetDisableSave()) saved.push_back(entry.get());
    // The position in this list is what SelectedReconstructions stores, so the elements must be
    // written in just this order. The stable sort leaves entries with equal numbers as they were
    // in the document.
    std::stable_sort(saved.begin(), saved.end(), [](const auto* a, const auto* b) { return a->GetId() < b->GetId(); });
    return saved;
}

void WriteNumbers(QDomDocument& document, QDomElement& parent, const char* name, const std::vector<int>& numbers) {
    // An empty selection leaves no element behind, and reading then selects nothing.
    if (!numbers.empty()) WriteArray(document, parent, name, numbers.data(), static_cast<int>(numbers.size()));
}

// Serves both directions: with a writer the camera is const, with a reader it is filled. A name
// changed here changes for both, and projects saved with the former name lose that value.
template <class Archive, class Camera>
void CameraValues(Archive& a, Camera& camera) {
    a.Value("FocalPoint", camera.focalPoint);
    a.Value("Position", camera.position);
    a.Value("ViewUp", camera.viewUp);
    a.Value("ViewAngle", camera.viewAngle);
    a.Value("Distance", camera.distance);
    a.Value("ParallelScale", camera.parallelScale);
}

// Shared by Write and ReadElement like the camera's values, but these elements lie directly below
// the root.
template <class Archive, class Step>
void StepValues(Archive& a, Step& step) {
    a.Text("ActiveReconstructionStepTitle", step.title);
    a.Value("ActiveReconstructionType", step.type);
    a.Value("ActiveReconstructionStep", step.step);
}

}  // namespace

int DocumentContent::GetLastObjectId() const {
    // Unknown objects count too. With known ones up to 4 and an unknown one numbered 9 the result
    // is 9, so that a number chosen above it can't meet one that is written back.
    int last = m_lastUnknownId;
    for (const auto& object : objects) last = std::max(last, object->GetId());
    return last;
}

int DocumentContent::GetLastReconstructionId() const {
    int last = 0;
    for (const auto& reconstruction : reconstructions) last = std::max(last, reconstruction->GetId());
    return last;
}

void DocumentContent::Write(QDomDocument& document, QDomElement& root, xSaveProject* project) const {
    if (!m_blocks.empty()) project->KeepBlocks({m_blocks.data(), m_blocks.size()});
    WriteArray(document, root, "Mode", &mode, 1);
    // Without a camera there is no View3D element, and reading leaves the optional empty.
    if (camera) {
        QDomElement view = document.createElement("View3D");
        root.appendChild(view);
        ArchiveWriter writer(document, view, project);
        CameraValues(writer, *camera);
    }
    const auto savedObjects = GetSaved(objects);
    if (!savedObjects.empty() || !m_unknownObjects.empty()) {
        // The count covers the unknown objects too, since they are written into the same list.
        const auto count = static_cast<int>(savedObjects.size() + m_unknownObjects.size());
        QDomElement list = AppendParentNode(document, root, "VisualObjects", count);
        for (xVisualObject* object : savedObjects) object->WriteData(document, list, project);
        for (const QDomElement& unknown : m_unknownObjects) list.appendChild(document.importNode(unknown, true));
        std::vector<int> selected;
        // Entries that aren't saved are left out, as their numbers would point to nothing in the
        // file. Objects are stored by number, unlike the reconstructions below.
        for (xVisualObject* object : selection.GetEntries())
            if (std::find(savedObjects.begin(), savedObjects.end(), object) != savedObjects.end())
                selected.push_back(object->GetId());
        WriteNumbers(document, list, "SelectedVisualObjects", selected);
    }
    const auto savedReconstructions = GetSaved(reconstructions);
    if (!savedReconstructions.empty()) {
        QDomElement list =
            AppendParentNode(document, root, "Reconstructions", static_cast<int>(savedReconstructions.size()));
        for (xReconstructionBase* reconstruction : savedReconstructions)
            reconstruction->WriteData(document, list, project);
        std::vector<int> selected;
        // Stored by position among the saved ones, not by number. If numbers 7, 3 and 5 are saved
        // and 7 is selected, they are written as 3, 5, 7 and the selection as 2.
        for (xReconstructionBase* reconstruction : reconstructionsSelection.GetEntries()) {
            const auto at = std::find(savedReconstructions.begin(), savedReconstructions.end(), reconstruction);
            if (at != savedReconstructions.end())
                selected.push_back(static_cast<int>(at - savedReconstructions.begin()));
        }
        WriteNumbers(document, list, "SelectedReconstructions", selected);
    }
    QDomElement input = document.createElement("InputMode");
    root.appendChild(input);
    // Measures go directly below the root, where ReadElement looks for them. Data of other tools
    // goes into InputMode, with the tool's number as an attribute that ReadToolData uses as the
    // key.
    for (const auto& [tool, data] : toolData)
        if (tool == xMeasures::Kind)
            data->WriteData(document, root, project);
        else
            data->WriteData(document, input, project).setAttribute("Tool", static_cast<int>(tool));
    for (const QDomElement& unknown : m_unknownToolData) input.appendChild(document.importNode(unknown, true));
    // The step of a reconstruction that is gone means nothing.
    const bool open = std::any_of(reconstructions.begin(), reconstructions.end(), [&](const auto& r) {
        // A default ActiveStep is written when no workflow matches both values, so type and step
        // become -1 and the title empty.
        return r->GetType() == activeStep.type && r->GetWizardStep() == activeStep.step;
    });
    const ActiveStep step = open ? activeStep : ActiveStep();
    ArchiveWriter writer(document, root, project);
    StepValues(writer, step);
    for (const QDomElement& unknown : m_unknown) root.appendChild(document.importNode(unknown, true));
}

void DocumentContent::Keep(std::vector<QDomElement>& list, const QDomElement& element) {
    // Imported into the content's own document, so the copy doesn't depend on the one being read.
    list.push_back(m_keeper.importNode(element, true).toElement());
}

Status DocumentContent::Read(const QDomDocument& document, xLoadProject* project) {
    const auto corrupted = [] {
        return Fail(Failure::Kind::BadFile,
                    QObject::tr("Project is corrupted! (Error 2)\nPlease contact technical support.").toStdString());
    };
    const QDomElement root = document.documentElement();
    if (root.tagName() != "Quvero") return corrupted();
    ReadVersion(root, project);
    for (QDomElement child = root.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
        if (!ReadElement(child, project)) return corrupted();
    // Reading may leave tasks running in the project; they have to end before the objects are
    // asked for their unknown elements and the blocks are gathered.
    project->AwaitAsyncTasks();

    // Gathers the unknown elements from every level: the root's, those in the lists and those
    // within objects and workflows that are known themselves.
    std::vector<QDomElement> unknown = m_unknown;
    for (const auto* list : {&m_unknownObjects, &m_unknownToolData})
        unknown.insert(unknown.end(), list->begin(), list->end());
    for (const auto& object : objects)
        unknown.insert(unknown.end(), object->GetUnknownElements().begin(), object->GetUnknownElements().end());
    // Here the elements come as a vector by value, so the loop holds on to the result of one call.
    for (const auto& reconstruction : reconstructions)
        for (const QDomElement& element : reconstruction->GetUnknownElements()) unknown.push_back(element);
    // One buffer takes the blocks of all these elements together, and Write passes it on as a
    // whole.
    if (!unknown.empty()) m_blocks = project->BlocksOf(unknown);
    return {};
}

bool DocumentContent::ReadElement(QDomElement& element, xLoadProject* project) {
    const QString tag = element.tagName();
    if (tag == "Mode") return ReadArray(element, &mode);
    if (tag == "VisualObjects") return ReadObjects(element, project);
    if (tag == "Reconstructions") return ReadReconstructions(element, project);
    if (tag == "InputMode") return ReadToolData(element, project);
    // Two tags feed the same tool data, in whichever order they come, so the second must find what
    // the first has made.
    if (tag == "Measures" || tag == "MeasuresCounterMap") {
        auto& measures = toolData[xMeasures::Kind];
        if (!measures) measures = std::make_unique<xMeasures>();
        return measures->ReadData(element, project, false);
    }
    if (tag == "View3D") {
        // Made before its children are read, so a View3D without some of them leaves zeros in
        // those places.
        camera.emplace();
        return ReadData(element, [&](QDomElement& child) {
            ArchiveReader reader(child, project);
            CameraValues(reader, *camera);
            return true;
        });
    }
    // What is left is either one of the three values of the active step or unknown. The reader is
    // offered all three names and tells afterwards whether one fitted; if none did, the element is
    // kept.
    ArchiveReader reader(element, project);
    StepValues(reader, activeStep);
    if (!reader.IsKnown()) Keep(m_unknown, element);
    return true;
}

bool DocumentContent::ReadObjects(const QDomElement& element, xLoadProject* project) {
    std::vector<int> selected;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (child.tagName() == "SelectedVisualObjects") {
            ReadArray(child, selected);
            continue;
        }
        // A known object that can't be read fails the whole project, while an unknown one is only
        // kept.
        if (std::shared_ptr<xVisualObject> object = DocumentClasses::MakeObject(child.tagName())) {
            if (!object->ReadData(child, project, true)) return false;
            objects.push_back(std::move(object));
            continue;
        }
        // Stays 0 when the element has no Id, which leaves the maximum as it is.
        int id = 0;
        ReadArray(child.firstChildElement("Id"), &id);
        m_lastUnknownId = std::max(m_lastUnknownId, id);
        Keep(m_unknownObjects, child);
    }
    // Only now are all objects there, wherever the selection stood in the list. Numbers without a
    // known object, such as those of kept elements, are passed over.
    for (const int id : selected) {
        const auto found =
            std::find_if(objects.begin(), objects.end(), [&](const auto& o) { return o->GetId() == id; });
        if (found != objects.end()) selection.Add(found->get());
    }
    return true;
}

bool DocumentContent::ReadReconstructions(const QDomElement& element, xLoadProject* project) {
    std::vector<int> selected;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (child.tagName() == "SelectedReconstructions") {
            ReadArray(child, selected);
            continue;
        }
        auto reconstruction = DocumentClasses::MakeReconstruction(child.tagName());
        if (reconstruction) {
            if (!reconstruction->ReadData(child, project, true)) return false;
        } else {
            // Takes the place of the missing class in the list. Without it a stored position 2
            // would mean the wrong workflow after an unknown one at 0 or 1.
            reconstruction = std::make_unique<UnknownReconstruction>(child);
        }
        reconstructions.push_back(std::move(reconstruction));
    }
    // The positions come from the file, so those outside the list are ignored.
    for (const int at : selected)
        if (at >= 0 && at < static_cast<int>(reconstructions.size()))
            reconstructionsSelection.Add(reconstructions[at].get());
    return true;
}

bool DocumentContent::ReadToolData(const QDomElement& element, xLoadProject* project) {
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        auto data = xInputMode::MakeToolData(child.tagName());
        if (!data) {
            Keep(m_unknownToolData, child);
            continue;
        }
        if (!data->ReadData(child, project, false)) return false;
        // A missing or unreadable attribute gives 0, and of two elements with the same number the
        // later one stays.
        toolData[static_cast<TTool>(child.attribute("Tool").toInt())] = std::move(data);
    }
    return true;
}
