/*
 * The common base of the objects in a document: a mesh, its frame and the two actors that draw
 * surface and outline. Allocate builds these parts and Initialize then puts the properties in `m`
 * onto them, so it has to come second. The destructor takes the object out of the undo list, the
 * scene and the views. The rest formats names, computes brightness and decides by type what a user
 * may do with an object.
 */
#include "VexelCAD/document/objects/xVisualObject.h"

#include <vtkActor.h>
#include <vtkOpenGLActor.h>
#include <vtkOpenGLPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"

xVisualObject::xVisualObject() {
    // Without Initialize the mapper has no input yet and the actors don't have the look from `m`.
    Allocate();
}

xVisualObject::xVisualObject(const QString& name, TCADObjectType type, int id, int render) : m_id(id) {
    m.name = name;
    m.type = type;
    m.render = render;
    m.color = xColor::Palette(type);
    Allocate();
    Initialize();
}

// The bases are constructed afresh, so observers of the source don't follow the copy. The mesh
// isn't copied either: Allocate makes an empty one.
xVisualObject::xVisualObject(const xVisualObject& source, int id, std::optional<int> render)
    : xLambdaObserver(), xSerialize(), xUndo(), xRenderProperty(), qv::enable_dispatch_t(), m(source.m), m_id(id) {
    if (render) m.render = *render;
    m_viewMode = source.m_viewMode;
    m_glossy = source.m_glossy;
    m_diffuse = source.m_diffuse;
    Allocate();
    // Copies the numbers, so that moving one object leaves the other where it is. Allocate must
    // have made both transforms by now.
    m_transform->SetMatrix(source.m_transform->GetMatrix());
    m_inverse->SetMatrix(source.m_inverse->GetMatrix());
    SetExportTransform(source.m_exportTransform);
    SetImportTransform(source.m_importTransform);
    // Stays null when the source has none.
    if (source.m_storedTransform) {
        m_storedTransform = vtkSmartPointer<vtkTransform>::New();
        m_storedTransform->SetMatrix(source.m_storedTransform->GetMatrix());
    }
    Initialize();
}

void xVisualObject::Allocate() {
    // New already counts one reference; Take adopts it, where a plain assignment would add a
    // second and leak the mesh.
    m_mesh = vtkSmartPointer<xPolyData>::Take(xPolyData::New());
    m_mesh->InitializeMesh();
    m_transform = vtkSmartPointer<vtkTransform>::New();
    m_inverse = vtkSmartPointer<vtkTransform>::New();
    m_mapper = vtkSmartPointer<vtkOpenGLPolyDataMapper>::New();
    m_actor = vtkSmartPointer<vtkOpenGLActor>::New();
    m_actor->SetMapper(m_mapper);
    // The outline actor uses the same transform, so a change to it moves both. m_inverse isn't
    // linked to it and has to be set along with it.
    m_actor->SetUserTransform(m_transform);
    xRenderer::InitializeBackfaceProperty(m_actor);
    xRenderer::ReplaceNormalsLightShader(m_actor);
    m_outline = MakePolyData();
    const auto outlineMapper = MakeLineMapper3D();
    outlineMapper->SetInputData(m_outline.get());
    outlineMapper->ScalarVisibilityOff();
    m_outlineActor = vtkSmartPointer<vtkOpenGLActor>::New();
    m_outlineActor->SetMapper(outlineMapper);
    m_outlineActor->SetUserTransform(m_transform);
    // Lines are drawn in their plain colour, whatever the light.
    m_outlineActor->GetProperty()->LightingOff();
}

void xVisualObject::Initialize() {
    m_mapper->SetInputData(m_mesh);
    // Otherwise arrays in the mesh could override the colour of the actor.
    m_mapper->ScalarVisibilityOff();
    m_actor->SetPickable(m.pickable);
    m_outlineActor->SetPickable(m.pickable);
    xRenderer::SetActorRepresentation(m_actor, m.representation);
    xRenderer::SetActorOpacity(m_actor, m.opacity);
    xRenderer::SetActorColor(m_actor, GetOverrideColor());
    xRenderer::SetActorColor(m_outlineActor, m.outlineColor ? *m.outlineColor : GetOverrideColor());
    UpdateActorsVisibility();
}

xVisualObject::~xVisualObject() {
    // First, while the object is still in the scene. The parts of derived classes are already
    // gone, so listeners may use only what is in this class, and must not keep the pointer.
    Notify<std::function<void(xVisualObject*)>>(this);
    const xDocumentContext& context = xDocumentContext::Get();
    // The undo list must not hold on to an object that no longer exists.
    if (context.undo) context.undo->Remove(static_cast<xUndo*>(this), false);
    if (context.scene)
        for (vtkActor* actor : {m_actor.Get(), m_outlineActor.Get()}) {
            // The view is found through the actor, so this comes before the actor is removed.
            if (xView* view = context.scene->FindView(actor)) view->UnregisterLambda(this);
            context.scene->RemoveActor(actor);
        }
    for (const auto& [view, actor] : m_viewActors) view->RemoveActor(actor);
}

void xVisualObject::Refresh(bool refresh) {
    if (xDocumentState* state = xDocumentContext::Get().state; refresh && state) state->SceneRefresh();
}

QString xVisualObject::GetFormatedString(const QString& text) const {
    // For the name Bridge and the text 12 this gives "Bridge: 12" or "12 (Bridge)", after
    // translation of the name; without a text just the name.
    const QString name = QObject::tr(m.name.toUtf8());
    if (text.isEmpty()) return name;
    return m.displayTextFormat == TDisplayTextFormat::NameFirst ? name + ": " + text : text + " (" + name + ")";
}

void xVisualObject::SetOutlineColor(const xColor& color, bool refresh) {
    m.outlineColor = color;
    // The surface colour is passed on unchanged; SetColor is called for the sake of the outline.
    SetColor(m.color, refresh);
}

void xVisualObject::ResetOutlineColor(bool refresh) {
    if (!m.outlineColor) return;
    m.outlineColor.reset();
    SetColor(m.color, refresh);
}

double xVisualObject::GetLuminosity() const {
    // Undoes the sRGB curve for a channel from 0 to 1: 0.5 becomes about 0.214. Small values lie
    // on its straight part.
    const auto linear = [](double v) { return v < 0.03928 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4); };
    const xColor color = GetLuminosityColor();
    // The weights add up to 1, so white gives 1 and black 0.
    return 0.256 * linear(color.red) + 0.651 * linear(color.green) + 0.093 * linear(color.blue);
}

namespace {

void AppendOnce(std::vector<int>& ids, int id) {
    // Keeps the order in which the ids first came; a repeated id changes nothing.
    if (std::find(ids.begin(), ids.end(), id) == ids.end()) ids.push_back(id);
}

template <size_t N>
bool Contains(const int (&numbers)[N], TCADObjectType type) {
    return std::find(std::begin(numbers), std::end(numbers), static_cast<int>(type)) != std::end(numbers);
}

}  // namespace

void xVisualObject::AppendParentId(int id) {
    AppendOnce(m.parentIds, id);
}

void xVisualObject::AppendParentToothId(int id) {
    AppendOnce(m.parentToothIds, id);
}

bool xVisualObject::CanBeRenamed() const {
    // Values of TCADObjectType as plain numbers, so renumbering the enum would silently change
    // these lists. This one names the exceptions: a type that isn't listed can be renamed.
    static constexpr int Fixed[] = {16, 22, 46, 51, 52, 53, 64, 66, 70, 71, 72, 73, 78, 79, 96, 97, 98, 130, 209, 210};
    return !Contains(Fixed, m.type);
}

bool xVisualObject::CanBeTransformed() const {
    // Here the list permits: a new type can't be moved until its number is added.
    static constexpr int Free[] = {0,   1,   2,   12,  13,  14,  15,  17,  18,  22,  23,  24,  47,  48,
                                   49,  50,  51,  52,  53,  65,  66,  93,  127, 149, 150, 151, 156, 157,
                                   158, 159, 160, 161, 162, 163, 167, 168, 169, 170, 171, 172, 173, 174,
                                   184, 185, 186, 187, 189, 190, 198, 228, 229, 230, 231, 240, 241};
    return Contains(Free, m.type);
}

bool xVisualObject::CanBeScaled() const {
    static constexpr int Free[] = {2, 23, 24, 127, 184, 185, 186, 187};
    // m_forcedScaling overrules the type. The types listed here are all in the list of
    // CanBeTransformed too, but a forced object need not be.
    return m_forcedScaling || Contains(Free, m.type);
}
