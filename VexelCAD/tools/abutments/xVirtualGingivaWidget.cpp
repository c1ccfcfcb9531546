/*
 * Turns a contour drawn on a jaw into a shell of gum, and keeps it in the document as a child of
 * that jaw. Generate works in the jaw's own coordinates: it blocks out undercuts, has the guide
 * maker build the shell, and adds it as one undo step. The tool holds no list of its results. Made
 * finds them by name and parent each time, so that Remove and the buttons go by what the document
 * holds now.
 */
#include "VexelCAD/tools/abutments/xVirtualGingivaWidget.h"

#include <vtkPoints.h>

#include "VexelCAD/document/KeepWithSource.h"
#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

// Not translated, unlike the label: Made compares names with it, and a gum under another name
// isn't found.
static constexpr char Name[] = "Virtual Gingiva";  // by which a later session knows them too

xVirtualGingivaWidget::xVirtualGingivaWidget(xMeshLabel* jaw) : xMeshEditWidget(jaw), m_contour(jaw, this) {
    m_parts.Add(m_contour);
    Bind(m_params.AddVirtualGingiva, [this] { SetDrawing(true); });
    Bind(m_params.ClearContour, [this] { m_contour.Edit({}, false); });
    Bind(m_params.GenerateBase, [this] { Generate(); });
    Bind(m_params.RemoveLast, [this] { Remove(false); });
    Bind(m_params.RemoveAll, [this] { Remove(true); });
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { ShowButtons(); });
    SetDrawing(true);
}

xVirtualGingivaWidget::~xVirtualGingivaWidget() {
    // The registered lambda holds `this`, so it must not outlive the tool.
    xDocument::GetUndoManager()->UnregisterLambda(this);
}

bool xVirtualGingivaWidget::Suits(const xVisualObject& object) {
    const TCADObjectType type = object.GetType();
    // Type 15 is what Generate gives its results, so more gum can be put on gum made here.
    return !object.GetLocked() && dynamic_cast<const xMeshLabel*>(&object) &&
           (type == TCADObjectType::Model || type == TCADObjectType{15});
}

void xVirtualGingivaWidget::SetDrawing(bool on) {
    m_parts.SetActive(&m_contour, on);
    // The points go too, so that the next contour starts empty.
    if (!on) m_contour.SetControlPoints({}, false);
    m_params.SetAddVirtualGingivaState(on);
    for (const auto show :
         {&xVirtualGingivaParams::SetOffsetVisible, &xVirtualGingivaParams::SetThicknessVisible,
          &xVirtualGingivaParams::SetClearContourVisible, &xVirtualGingivaParams::SetGenerateBaseVisible})
        (m_params.*show)(on);
    SetHint(
        on ? QObject::tr("Click a contour around the missing gum, then press \"%1\".").arg(m_params.GenerateBase.Label)
           : QString());
    ShowButtons();
}

std::vector<xMeshLabel*> xVirtualGingivaWidget::Made() const {
    std::vector<xMeshLabel*> made;
    if (!IsObjectAlive()) return made;
    for (const auto& object : m_document->GetVisualObjects())
        if (auto* const gum = dynamic_cast<xMeshLabel*>(object.get());
            gum && gum->GetName() == Name && std::ranges::count(gum->GetParentIds(), m_object->GetId()))
            made.push_back(gum);
    std::ranges::sort(made, {}, &xMeshLabel::GetId);  // after an undo they may stand otherwise
    return made;
}

void xVirtualGingivaWidget::ShowButtons() {
    const bool any = !Made().empty();
    m_params.SetRemoveLastEnable(any);
    m_params.SetRemoveAllEnable(any);
}

void xVirtualGingivaWidget::Generate() {
    if (!IsObjectAlive()) return;
    // Fewer than three points enclose nothing. The tool goes on drawing, with the points kept.
    if (m_contour.GetControlPoints().size() < 3) {
        xError::ShowError(QObject::tr("At least 3 contour points have to be defined!"), QObject::tr("Warning"));
        return;
    }
    vtkNew<vtkPoints> outline;
    // Places and lengths all pass through ToOwn, as the shell is built on the jaw's mesh and gets
    // the jaw's transform only at the end.
    for (const ml::vec3f& p : m_contour.GetPath(true)) outline->InsertNextPoint(ToOwn(vec3d(p)).data());
    vec3d direction(m_object->GetUndercutDirection());
    // As a vector it is turned, but not shifted as a point would be. Its length may change, hence
    // the normalizing below.
    m_object->GetInverseTransform()->TransformVector(direction.data(), direction.data());
    const auto thickness = static_cast<float>(ToOwn(m_params.Thickness.Value));
    GuideRecipe recipe;
    recipe.Shape.Offset = static_cast<float>(ToOwn(m_params.Offset.Value));
    recipe.Shape.MaxThickness = recipe.Shape.PerimeterThickness = thickness;
    recipe.Shape.BorderSmoothness = 10;
    recipe.Shape.Margins = {5, 5, 5, 5, 5, 5};
    double box[6];
    outline->GetBounds(box);
    // The 10 is the margin of 5 at both ends. If ToOwn changes no lengths, an outline 10 long
    // gives 20 / 0.1 = 200 samples; a long one keeps the recipe's own number, if that is smaller.
    const double longest = std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]}) + 10;
    // A gap of one tooth needs no finer voxels than this.
    recipe.Shape.Samples = std::min(recipe.Shape.Samples, static_cast<int>(longest / ToOwn(0.1)));
    xPolyDataPtr gum;
    // When either step fails, nothing is added to the document, and the contour stays for another
    // try.
    if (!Compute([&](xPolyData& jaw, Job& job) -> Status {
            // The recipe refers to the jaw as it is, also when the shell is built on the
            // blocked-out surface.
            recipe.Scan = &jaw;
            xPolyDataPtr free;
            // So that it can be put on.
            if (length(direction) > 0) {
                auto open = BlockOutUndercuts(&jaw, normalized(direction), {.Offset = 0, .Retention = 0}, job);
                if (!open) return tl::unexpected(open.error());
                free = std::move(*open);
            }
            // Without a direction there is nothing to block out against, and the jaw is taken with
            // its undercuts.
            auto made = MakeSurgicalGuide(free ? free.get() : &jaw, {{outline.Get()}}, recipe, job);
            if (!made) return tl::unexpected(made.error());
            gum = std::move(*made);
            return {};
        }))
        return;
    const auto object = std::make_shared<xMeshLabel>(Name, TCADObjectType{15}, m_document->GetFirstAvailableObjectId(),
                                                     gum.get(), false, RenderInView);
    object->SetTransform(m_object->GetTransform());
    // With the name, this is what Made looks for, so it has to be set for the buttons to count
    // this gum.
    object->SetParentIds({m_object->GetId()});
    SetJaw(*object, m_object->GetMaxilla());
    {
        // The step lasts as long as this variable, so one undo takes back all that is done within
        // the braces.
        const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Add Virtual Gingiva"));
        m_document->AddVisualObject(object, true);
        KeepWithSource(*object, *m_object);
    }
    // Clears the contour, and lets the buttons count the new gum.
    SetDrawing(false);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xVirtualGingivaWidget::Remove(bool all) {
    const std::vector<xMeshLabel*> made = Made();
    if (made.empty()) return;
    // Of three gums, `end() - 1` leaves the third alone. It needs at least one, hence the check
    // above.
    const std::vector<xVisualObject*> going(all ? made.begin() : made.end() - 1, made.end());
    {
        const xUndoStep step(xDocument::GetUndoManager().get(), all ? QObject::tr("Clear All Virtual Gingivas")
                                                                    : QObject::tr("Clear Last Virtual Gingiva"));
        m_document->DeleteVisualObjects(going, true);
    }
    SetDrawing(false);
    xDocument::GetDocumentState()->SceneRepaint();
}
