#pragma once

#include <vtkActor.h>
#include <vtkPolyDataMapper.h>
#include <vtkTransform.h>

#include <QDomElement>
#include <QImage>
#include <array>
#include <map>
#include <optional>
#include <variant>

#include "VexelCAD/document/drawing/x2DRepresentation.h"
#include "VexelCAD/document/drawing/xRenderProperty.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"
#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/io/project/xSerialize.h"
#include "foundation/Result.h"
#include "foundation/dispatch/dispatch.h"

class vtkImageData;

/// Where an object is drawn: bits of its render mask.
enum TRenderMask : int { RenderInView = 1, RenderInSlices = 2, RenderInSmileDesign = 8 };
/// What a matrix is to an object's place: all of it, or a step before (in the object's frame) or after (in the world).
enum class TMatrixAppendMode : int { Replace = 0, Before = 1, After = 2 };
enum class TDisplayTextFormat : int { TextFirst = 0, NameFirst = 1 };
enum class TUndercutDirectionChangeEvent : int { Changed = 0 };
enum class TViewOrientation : int { Front = 0, Back = 1, Left = 2, Right = 3, Top = 4, Bottom = 5 };

/// An object of the CAD document: a mesh or something else that has a place in the world, a name, a look, and shows
/// itself in the views. The setters that end in `refresh` draw the views afterwards when it is true.
/// Observers hear of its end through void(xVisualObject*). For the GUI thread.
class xVisualObject : public xLambdaObserver,
                      public xSerialize,
                      public xUndo,
                      public xRenderProperty,
                      public qv::enable_dispatch_t {
public:
    using Out3 = std::variant<double*, float*>;

    ~xVisualObject() override;
    xVisualObject(const xVisualObject&) = delete;
    xVisualObject& operator=(const xVisualObject&) = delete;
    /// A copy that isn't in the document yet; its id is -1. `sharedMesh`: both then show the same mesh.
    virtual std::unique_ptr<xVisualObject> Clone(bool sharedMesh) = 0;

    virtual void SetVisibility(bool visible, bool refresh) = 0;
    virtual void SetGlossy(bool glossy, bool refresh) = 0;
    virtual void SetPickable(bool pickable, bool refresh) = 0;
    virtual void SetColor(const xColor& color, bool refresh) = 0;
    virtual void SetOpacity(double opacity, bool refresh) = 0;
    virtual void SetDiffuse(double diffuse, bool refresh) = 0;
    virtual void SetLocked(bool locked, bool refresh) = 0;
    virtual void SetPaletteColor(bool refresh) { SetColor(xColor::Palette(GetType()), refresh); }
    void ToggleVisibility(bool refresh) { SetVisibility(!GetVisibility(), refresh); }
    void ToggleGlossy(bool refresh) { SetGlossy(!GetGlossy(), refresh); }
    /// Takes the object out of all views; their next repaint adds it again.
    virtual void UndoRender();
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;
    virtual void OnSelect(bool) {}
    virtual void SetMatrix(vtkMatrix4x4* matrix) = 0;
    void SetTransform(vtkTransform* transform);

    QDomElement WriteData(QDomDocument& document, QDomElement& element, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
    void OnReadFinished(xLoadProject* project) override;
    /// Elements that were read from the project but mean nothing to this program. They are written back.
    const std::vector<QDomElement>& GetUnknownElements() const { return m_unknown; }

    /// Identity. The document numbers its objects; -1 means that it doesn't hold this one.
    int GetId() const { return m_id; }
    void SetId(int id) { m_id = id; }
    int GetIdx() const { return m_idx; }
    void SetIdx(int idx) { m_idx = idx; }
    TCADObjectType GetType() const { return m.type; }
    void SetType(TCADObjectType type) { m.type = type; }

    /// Names. The name is untranslated; the texts that users see join it with an own text.
    const QString& GetName() const { return m.name; }
    void SetName(const QString& name) { m.name = name; }
    const QString& GetRawDisplayText() const { return m.displayText; }
    void SetDisplayText(const QString& text) { m.displayText = text; }
    QString GetDisplayText() const { return GetFormatedString(m.displayText); }
    const QString& GetRawInfoText() const { return m.infoText; }
    void SetInfoText(const QString& text) { m.infoText = text; }
    QString GetInfoText() const { return GetFormatedString(m.infoText.isEmpty() ? m.displayText : m.infoText); }
    void SetDisplayTextFormat(TDisplayTextFormat format) { m.displayTextFormat = format; }
    QString GetFormatedString(const QString& text) const;
    bool CanBeRenamed() const;

    /// The look.
    const xColor& GetColor() const { return m.color; }
    bool IsColorOverridden() const { return m.overrideColor.has_value(); }
    const xColor& GetOverrideColor() const { return m.overrideColor ? *m.overrideColor : m.color; }
    void SetOverrideColor(const xColor& color) { m.overrideColor = color; }
    void ResetOverrideColor() { m.overrideColor.reset(); }
    bool IsOutlineColorSet() const { return m.outlineColor.has_value(); }
    const xColor& GetOutlineColor() const { return m.outlineColor ? *m.outlineColor : m.color; }
    void SetOutlineColor(const xColor& color, bool refresh);
    void ResetOutlineColor(bool refresh);
    virtual xColor GetLuminosityColor() const { return m.color; }
    double GetLuminosity() const;
    double GetOpacity() const { return m.opacity; }
    bool GetVisibility() const { return m.visible; }
    bool GetPickable() const { return m.pickable; }
    bool GetLocked() const { return m.locked; }
    TRepresentation GetRepresentation() const { return m.representation; }
    void SetRepresentation(TRepresentation representation, bool refresh);

    /// Notes for tools and lists, without an effect of their own.
    bool GetPontic() const { return m.pontic; }
    void SetPontic(bool pontic) { m.pontic = pontic; }
    bool GetComputeContacts() const { return m_computeContacts; }
    void SetComputeContacts(bool compute) { m_computeContacts = compute; }
    bool GetMaxilla() const { return m.maxilla; }
    void SetMaxilla(bool maxilla) { m.maxilla = maxilla; }
    bool GetAuxiliary() const { return m.auxiliary; }
    void SetAuxiliary(bool auxiliary) { m.auxiliary = auxiliary; }
    bool GetParseUSToothName() const { return m.parseUSToothName; }
    void SetParseUSToothName(bool parse) { m.parseUSToothName = parse; }
    bool GetMatched() const { return m.matched; }
    void SetMatched(bool matched) { m.matched = matched; }
    bool GetDisableExport() const { return m.disableExport; }
    void SetDisableExport(bool disable) { m.disableExport = disable; }
    /// Not written to projects, for good or until the flag is cleared again.
    bool GetDisableSave() const { return m_disableSave; }
    void SetDisableSave(bool disable) { m_disableSave = disable; }
    bool GetTempDisableSave() const { return m_tempDisableSave; }
    void SetTempDisableSave(bool disable) { m_tempDisableSave = disable; }
    /// -1: may be edited in every way.
    short GetObjectEditingFlags() const { return m.editingFlags; }
    void SetObjectEditingFlags(short flags) { m.editingFlags = flags; }
    int GetFreeformOptions() const { return m.freeformOptions; }
    void SetFreeformOptions(int options) { m.freeformOptions = options; }
    const QString& GetImportPath() const { return m.importPath; }
    void SetImportPath(const QString& path) { m.importPath = path; }
    /// The job description that came with the object's file.
    const QString& GetCam5File() const { return m.cam5File; }
    void SetCam5File(const QString& job) { m.cam5File = job; }

    /// What the object was made from.
    const std::vector<int>& GetParentIds() const { return m.parentIds; }
    void SetParentIds(const std::vector<int>& ids) { m.parentIds = ids; }
    void AppendParentId(int id);
    const std::vector<int>& GetParentToothIds() const { return m.parentToothIds; }
    void SetParentToothIds(const std::vector<int>& ids) { m.parentToothIds = ids; }
    void AppendParentToothId(int id);
    const std::vector<int>& GetParentToothOrderNumbers() const { return m.parentToothOrderNumbers; }
    void SetParentToothOrderNumbers(const std::vector<int>& numbers) { m.parentToothOrderNumbers = numbers; }
    void AppendParentToothOrderNumber(int number) { m.parentToothOrderNumbers.push_back(number); }
    const std::vector<unsigned long long>& GetParentMeshHashes() const { return m.parentMeshHashes; }
    void SetParentMeshHashes(const std::vector<unsigned long long>& hashes) { m.parentMeshHashes = hashes; }
    void AppendParentMeshHash(unsigned long long hash) { m.parentMeshHashes.push_back(hash); }
    unsigned long long GetMeshHash() const { return m.meshHash; }
    void SetMeshHash(unsigned long long hash) { m.meshHash = hash; }
    unsigned long long GetCadMeshHash() const { return m.cadMeshHash; }
    void SetCadMeshHash(unsigned long long hash) { m.cadMeshHash = hash; }
    /// `placed`: of the mesh where it stands in the world.
    unsigned long long ComputeMeshHash(bool placed) const;

    /// The mesh, in the object's own frame.
    xPolyData* GetMesh() const { return m_mesh; }
    /// Copies points and triangles.
    void GetMesh(xPolyData* target) const;
    void GetTransformedMesh(xPolyData* target) const;
    void SwapMesh(xPolyDataPtr& mesh);
    /// While false, changes of the mesh start nothing.
    bool GetMeshModified() const { return m_meshModified; }
    void SetMeshModified(bool modified) { m_meshModified = modified; }
    /// The volume in the world. With `closeHoles` as if each hole were closed by a fan around its middle; the first
    /// value tells whether there were any.
    std::pair<bool, double> ComputeVolume(bool closeHoles) const;

    /// Write the mesh as folder/name with the format's suffix: as it is, in the world, or where the export transform
    /// puts it from there.
    enum class TExportToFileTransform : int { Object = 0, World = 1, Export = 2 };
    Status ExportToSTLFile(const QString& folder, const QString& name, TExportToFileTransform place) const;
    Status ExportToPLYFile(const QString& folder, const QString& name, TExportToFileTransform place) const;
    Status ExportToOBJFile(const QString& folder, const QString& name, TExportToFileTransform place) const;
    /// The mesh that these write, with its colours or its coordinates in the texture.
    Result<xPolyDataPtr> GetMeshForExport(TExportToFileTransform place) const;
    /// The picture on the surface; null without one.
    virtual vtkImageData* GetTextureImage() const { return nullptr; }

    /// The place in the world.
    vtkTransform* GetTransform() const { return m_transform; }
    vtkTransform* GetInverseTransform() const { return m_inverse; }
    void AppendMatrix(vtkMatrix4x4* matrix, TMatrixAppendMode mode);
    /// Adds the object's turn, without its scale, and the place of its pivot.
    void DecomposePureTransform(vtkTransform* out) const;
    /// Places to come back to: one, or a stack of them, which projects keep.
    void StoreTransform(bool stack);
    void RestoreTransform(bool stack);
    void ClearStoredTransform() { m_storedTransform = nullptr; }
    const std::vector<vtkSmartPointer<vtkTransform>>& GetStoredTransforms() const { return m_storedTransforms; }
    void RemoveLastStoredTransform();
    void ClearStoredTransforms() { m_storedTransforms.clear(); }
    /// Null as long as they aren't set.
    vtkTransform* GetExportTransform() const { return m_exportTransform; }
    vtkTransform* GetImportTransform() const { return m_importTransform; }
    void SetExportTransform(vtkTransform* transform);
    void SetImportTransform(vtkTransform* transform);
    /// Some types keep the place and size that a workflow gave them.
    bool CanBeTransformed() const;
    bool CanBeScaled() const;
    void ForceScalingEnabled(bool force) { m_forcedScaling = force; }

    /// The point that tools turn and scale the object about, in its own frame.
    void InitializeOrigin();
    const std::array<double, 3>& GetOrigin() const { return m.origin; }
    void SetOrigin(const double* origin) { std::copy(origin, origin + 3, m.origin.begin()); }

    /// In the world. Bounds move only two corners, which is exact unless the object is turned; GetTransformedBounds
    /// looks at every point, and leaves the output alone when there is none.
    void GetCenter(const Out3& center, bool ofPoints) const;
    void GetBounds(const Out3& bounds) const;
    virtual void GetTransformedBounds(const Out3& bounds) const;
    /// Half the longest side of the object's box; handles around the object take their size from it.
    double GetRadius() const;
    void WidgetRadiusScale(double& radius, double& scale) const;
    /// Scales a length as the handles are scaled; `own` gives it in the object's frame.
    double WidgetCurveRadius(double length, bool own) const;
    /// The box, in the object's frame, that a part needs which reaches `radius` around it in the world and `depth` into
    /// the jaw.
    std::array<double, 6> BoundsOffset(double radius, double depth) const;
    void SetFixedWidgetRadius(float radius) { m.fixedWidgetRadius = radius; }
    void SetFixedWidgetScale(float scale) { m.fixedWidgetScale = scale; }
    /// Looks at the object from a side. Nothing happens without a view.
    void UpdateCameraToMeshCenter(xView* view, TViewOrientation orientation, bool animate) const;
    void UpdateCameraToMeshCenter(xView* view, const double* direction, const double* viewUp, bool animate) const;
    /// Looks at a picture from its front.
    void UpdateCameraToImageCenter(xView* view, bool animate) const;

    /// The way in which the part is inserted or milled. Setting it tells observers TUndercutDirectionChangeEvent.
    const double* GetUndercutDirection() const { return m.undercutDirection.data(); }
    void SetUndercutDirection(const double* direction);
    void InitializeUndercutDirection();
    void StoreUndercutDirection() { m_storedUndercutDirections.push_back(m.undercutDirection); }
    void RestoreUndercutDirection();
    /// Null as long as it isn't set.
    const double* GetUndercutOrigin() const { return m.undercutOrigin ? m.undercutOrigin->data() : nullptr; }
    void SetUndercutOrigin(const double* origin);
    double GetUndercutRetention() const { return m.undercutRetention; }
    void SetUndercutRetention(double retention) { m.undercutRetention = retention; }

    /// Drawing. Changes of mask and layer take the object out of the views; their next repaint adds it again.
    int GetRender() const { return m.render; }
    void SetRender(int mask);
    TRenderingLayer GetRenderingLayer() const { return m_layer; }
    void SetRenderingLayer(TRenderingLayer layer);
    vtkActor* GetActor() const { return m_actor; }
    vtkActor* GetOutlineActor() const { return m_outlineActor; }
    vtkPolyDataMapper* GetMapper() const { return m_mapper; }
    /// An actor of its own for one view, which looks like the main one; null when there is none.
    vtkActor* GetActor(xView* view) const;
    virtual bool Picked(vtkActor* actor) const;
    /// The outline in a slice view, in the object's frame; null when it isn't shown there.
    xPolyData* Get2DRepresentationContours(xView* view) const;
    struct ClosestContourPoint {
        long long id = -1;
        float distance = 0;  ///< in pixels
        ml::vec3f point;     ///< in the world
    };
    ClosestContourPoint FindClosestPoint(xView* view, int x, int y) const;
    void SetShowNeighboring2DRepresentations(bool show);
    bool GetShowNeighboring2DRepresentations() const { return m_showNeighbours; }
    void SetInvertColorUpperLowerRepresentation(bool invert);

    /// Whether objects show in smile-design views; one switch for all.
    static void SetSmileDesignVisibility(bool visible);

    /// As it would look in a window of its own: an actor to add there, with another one's freedom.
    vtkSmartPointer<vtkActor> CreatePreviewActor() const;
    /// A picture for lists and reports; kept until the look changes.
    QImage GetScreenshot(int width, int height, const QColor& background, double zoom = 1);

protected:
    /// The part of a view's event that is about its slice.
    virtual void ShowInSlices(xView*, TViewEvent) {}

    /// An object that a project is about to fill.
    xVisualObject();
    xVisualObject(const QString& name, TCADObjectType type, int id, int render);
    /// Copies all but the mesh.
    xVisualObject(const xVisualObject& source, int id, std::optional<int> render);

    /// Brings the actors in line with everything stored here.
    void Initialize();
    void ClearScreenshotBuffer() { m_screenshots.clear(); }
    static void Refresh(bool refresh);

    void Create3DRepresentation(xView* view);
    void Clear3DRepresentation(xView* view);
    /// Sets the mapper's mesh on all mappers.
    void SetMapperInput(xPolyData* mesh);
    void UpdateActorsVisibility();
    void UpdateSliceLooks() const;

    /// The silhouette, as seen from the camera last told.
    void UpdateOutline();
    void UpdateOutline(xCameraInterface* camera);
    bool IsOutlineShown() const { return m.visible && HasOutline(m.representation); }

    using SliceRepresentations = std::map<xView*, std::unique_ptr<x2DRepresentation>>;
    /// Of the slice itself, and of its neighbours on both sides.
    std::array<SliceRepresentations, 3> m_slices;
    template <class F>
    void ForEachSlice(F&& f) const {
        for (const auto& slices : m_slices)
            for (const auto& [view, slice] : slices) f(*slice);
    }

    /// What a copy takes over and projects keep.
    struct State {
        TCADObjectType type = TCADObjectType::Model;
        int render = 0;
        QString name, displayText, infoText, importPath, cam5File;
        TDisplayTextFormat displayTextFormat = TDisplayTextFormat::TextFirst;
        xColor color;
        std::optional<xColor> overrideColor, outlineColor;
        double opacity = 1;
        TRepresentation representation = TRepresentation::Shading;
        bool visible = true, pickable = true, pontic = false, locked = false, maxilla = false, auxiliary = false;
        bool parseUSToothName = false, disableExport = false, matched = false;
        short editingFlags = -1;
        int freeformOptions = 63;
        unsigned long long meshHash = 0, cadMeshHash = 0;
        std::vector<int> parentIds, parentToothIds, parentToothOrderNumbers;
        std::vector<unsigned long long> parentMeshHashes;
        std::array<double, 3> origin{}, undercutDirection{0, 0, 1};
        std::optional<std::array<double, 3>> undercutOrigin;
        double undercutRetention = 0;
        std::optional<float> fixedWidgetRadius, fixedWidgetScale;
    };
    State m;
    vtkSmartPointer<xPolyData> m_mesh;
    vtkSmartPointer<vtkTransform> m_transform, m_inverse;
    vtkSmartPointer<vtkPolyDataMapper> m_mapper;
    vtkSmartPointer<vtkActor> m_actor, m_outlineActor;
    std::map<xView*, vtkSmartPointer<vtkActor>> m_viewActors;
    /// Towards the viewer, in the object's frame; zero until a camera was seen.
    ml::vec3d m_outlineDirection;
    bool m_showNeighbours = false, m_invertNeighbours = false;

private:
    enum class TSmileDesignVisibilityChangeEvent { Changed };
    struct Screenshot {
        int width, height;
        QImage image;
    };
    void Allocate();
    template <class Archive>
    void Values(Archive& a);
    void UpdateSmileDesignVisibility(bool before);

    int m_id = -1, m_idx = -1;
    TRenderingLayer m_layer = TRenderingLayer::Scene;
    bool m_disableSave = false, m_tempDisableSave = false, m_forcedScaling = false, m_meshModified = true;
    bool m_computeContacts = false;
    vtkSmartPointer<vtkTransform> m_exportTransform, m_importTransform, m_storedTransform;
    std::vector<vtkSmartPointer<vtkTransform>> m_storedTransforms;
    std::vector<std::array<double, 3>> m_storedUndercutDirections;
    xPolyDataPtr m_outline;
    std::vector<Screenshot> m_screenshots;
    std::vector<QDomElement> m_unknown;
    QDomDocument m_unknownDocument;  ///< keeps the elements alive
};
