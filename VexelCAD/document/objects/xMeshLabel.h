#pragma once

#include <vtkImageData.h>
#include <vtkScalarsToColors.h>
#include <vtkTexture.h>

#include <QTimer>

#include "VexelCAD/document/drawing/Materials.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/library/cut/SplitMesh.h"

class vtkCellArray;
class vtkDataArray;
class vtkPoints;
class xCallbackCommand;

/// What an edit of a mesh object can change. Arrays are handed over, never copied.
struct xMeshContent {
    vtkSmartPointer<vtkPoints> points;
    vtkSmartPointer<vtkCellArray> polys;
    vtkSmartPointer<vtkDataArray> colors;  ///< may be null
    std::vector<unsigned char> protectionMask;
    std::optional<TActorProperties> customActorProperties;
    /// Both or none.
    vtkSmartPointer<vtkDataArray> textureCoordinates;
    vtkSmartPointer<vtkImageData> texture;

    /// In thousands of bytes.
    unsigned long long GetMemory() const;
};

/// A mesh in the document: a scan, a crown, a guide. Marking the mesh modified brings all that follows from it up to
/// date: normals and outlines at once, search trees when somebody asks for them.
/// Callbacks without arguments on the observer hear of it too.
class xMeshLabel : public xVisualObject, public IxMeshLabelEvent {
public:
    /// Labels made while this is true compute no normals: for those that are only saved, exported or shown briefly.
    static bool sStaticMode;

    /// For project readers.
    xMeshLabel();
    xMeshLabel(const QString& name, TCADObjectType type, int id, int render = RenderInView | RenderInSlices);
    /// Shows the mesh itself when `sharedMesh`, or else a copy.
    xMeshLabel(const QString& name, TCADObjectType type, int id, xPolyData* mesh, bool sharedMesh = false,
               int render = RenderInView | RenderInSlices);
    xMeshLabel(const xMeshLabel* source, int id, bool sharedMesh = false, std::optional<int> render = {});
    ~xMeshLabel() override;
    std::unique_ptr<xVisualObject> Clone(bool sharedMesh) override;

    void SetVisibility(bool visible, bool refresh) override;
    void SetGlossy(bool glossy, bool refresh) override;
    void SetPickable(bool pickable, bool refresh) override;
    void SetColor(const xColor& color, bool refresh) override;
    void SetOpacity(double opacity, bool refresh) override;
    void SetDiffuse(double diffuse, bool refresh) override;
    void SetLocked(bool locked, bool refresh) override;
    xColor GetLuminosityColor() const override;
    TActorProperties GetActorProperties() const override;
    void SetCustomActorProperties(TActorProperties properties);
    void ResetCustomActorProperties() { m_customActorProperties.reset(); }
    std::optional<TActorProperties> GetCustomActorProperties() const { return m_customActorProperties; }
    /// Puts a picture on the surface, in place of colours. Nothing happens unless there are two coordinates for each
    /// point. Both arrays are shared and must not change any more.
    void InitializeTexture(vtkDataArray* coordinates, vtkImageData* image);
    /// The colours of the texture become those of the points.
    void ConvertTextureToColor();
    vtkImageData* GetTextureImage() const override { return m_textureImage; }
    bool HasTextureOrColors() const;
    /// Whether the texture or the colours of the points are shown.
    bool GetEnableTextureColor() const { return m_textureColor; }
    void SetEnableTextureColor(bool enable, bool refresh);

    /// What the surface looks as if it were made of; that also gives it a colour. Materials that show curvature have
    /// other colours in furrows and on crests.
    void SetCurvatureRendering(TCurvatureRendering material, bool refresh);
    TCurvatureRendering GetCurvatureRendering() const { return m_curvatureRendering; }
    /// Colours the surface by a value for each point, instead of its own look. Not stored; it ends with the next change
    /// of the triangles, or without values.
    void ShowValues(const std::vector<float>& values, vtkScalarsToColors* colors);
    bool AreValuesShown() const { return m_valueColors != nullptr; }

    void SetMatrix(vtkMatrix4x4* matrix) override;

    /// Replaces the geometry by a copy. `toMeshCoordinates`: the given mesh lies in the world. A mesh without colours
    /// takes over those that the surface has.
    void UpdateMesh(xPolyData* mesh, bool toMeshCoordinates, bool resetCustomProperties = true);
    /// Also replaces the place, and the pivot: by the mesh's middle when `centre` is null.
    void UpdateMesh(xPolyData* mesh, vtkTransform* transform, const double* centre, bool resetCustomProperties = true);
    /// Swaps what the label has with what is given.
    void ExchangeContent(xMeshContent& content);
    /// A copy, for edits that change arrays in place.
    xMeshContent CopyContent() const;

    /// After points or triangles were changed in place; when only points moved, the second one is much faster.
    void MeshModified() { m_mesh->Modified(); }
    void PointsModified();
    /// While off, edits bring nothing up to date; whether there were any is remembered.
    void EnableShapeModifiedCallback(bool enable);
    bool GetShapeModifiedCallbackTriggered() const;
    /// For edits on every move of the mouse: only the outline in the given view follows. Switching it off brings all
    /// up to date.
    void SetFastMeshModify(bool fast, xView* view);
    bool GetFastMeshModify() const { return m_fast; }
    /// Outlines wait until it is switched off.
    void SetFreezeMeshModify(bool freeze);
    bool GetFreezeMeshModify() const { return m_frozen; }
    /// Whether listeners of the document hear of changed shapes and places.
    void SetNotifyShapeModified(bool notify) { m_notifyShape = notify; }
    bool GetNotifyShapeModified() const { return m_notifyShape; }
    void SetNotifyTransformModified(bool notify) { m_notifyTransform = notify; }
    bool GetNotifyTransformModified() const { return m_notifyTransform; }
    void NotifyTransformModified();

    /// One byte a point, not zero where tools must leave the mesh alone; empty when nothing is protected.
    std::vector<unsigned char>& GetProtectionMask() { return m_protectionMask; }

    /// The nearest vertex; -1 without points. `world`: the query lies in the world, not in the object's frame.
    long long FindClosestPoint(const double* point, bool world) const;
    using xVisualObject::FindClosestPoint;
    /// Only vertices nearer than `radius` to a point in the world. `distance2` gets the square of their distance, or of
    /// the radius when there is none.
    long long FindClosestPointWithinRadius(double radius, const double* point, double& distance2) const;
    /// The triangle with the nearest point of the surface, or -1. `out` gets that point, in the object's frame.
    long long FindClosestPointOnMesh(const double* point, const Out3& out, bool world) const;
    /// Both points lie in the world; `vertex` may be null.
    long long ClosestVertex(const double* point, double* vertex) const;
    /// Of the triangles around a vertex the one whose middle is nearest to it, or -1.
    long long ClosestFaceId(long long vertex) const;
    /// The middle of such a triangle around the vertex nearest to a point in the world; the middle is in the object's
    /// frame.
    long long ClosestFaceCenter(const double* point, double* centre) const;
    /// Moves points from the world onto the surface, and notes those inside of triangles. They come out in the world
    /// or in the object's frame.
    void MapPointsToMesh(vtkPoints* points, xMeshLibrary::TPointsOfFaces& inside, bool world) const;
    /// Makes each point a vertex, and returns their ids. `world`: the points lie there.
    std::vector<long long> SplitMeshAndFindClosestPoints(vtkPoints* points, bool world);

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
    void OnReadFinished(xLoadProject* project) override;

    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel*) override {}
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel*) override {}

private:
    template <class Archive>
    void Values(Archive& a);
    void Observe();
    void MeshModifiedCallback();
    void ComputeNormals();
    void UpdateSlices();
    void UpdateLook();
    void UpdateTexture(bool shown);
    void UpdateCurvature();
    void UpdateCurvatureColors();
    void InstallMesh(xPolyData* mesh, bool resetCustomProperties, vtkTransform* toOldPlace = nullptr);
    void KeepColors(xPolyData& fresh, vtkTransform* toOldPlace);
    void FinishInstall();
    ml::vec3f ToMesh(const double* point, bool world) const;
    void ShowInSlices(xView* view, TViewEvent event) override;

    vtkSmartPointer<xCallbackCommand> m_meshCommand, m_transformCommand;
    std::vector<unsigned char> m_protectionMask;
    std::optional<TActorProperties> m_customActorProperties;
    xView* m_fastView = nullptr;
    bool m_fast = false, m_frozen = false, m_updating = false;
    bool m_notifyShape = true, m_notifyTransform = true;
    bool m_textureColor = true, m_static = sStaticMode;
    /// Stored for the realistic looks that show them.
    bool m_splitMesh = false;
    TCurvatureRendering m_curvatureRendering = TCurvatureRendering::None;
    vtkSmartPointer<vtkScalarsToColors> m_curvatureColors, m_valueColors;
    vtkSmartPointer<vtkImageData> m_textureImage;
    vtkSmartPointer<vtkTexture> m_texture;
    QTimer m_curvatureLater;
};
