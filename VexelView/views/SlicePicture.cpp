#include "VexelView/views/SlicePicture.h"

#include <vtkActor.h>
#include <vtkCamera.h>
#include <vtkFloatArray.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkTexture.h>
#include <vtkUnsignedCharArray.h>

#include "VexelView/views/ViewPlane.h"

using namespace views;

SlicePicture::SlicePicture()
    : m_actor(vtkSmartPointer<vtkActor>::New()),
      m_corners(vtkSmartPointer<vtkPoints>::New()),
      m_texture(vtkSmartPointer<vtkTexture>::New()),
      m_image(vtkSmartPointer<vtkImageData>::New()) {
    m_corners->SetDataTypeToDouble();
    m_corners->SetNumberOfPoints(4);
    vtkNew<vtkFloatArray> coordinates;
    coordinates->SetNumberOfComponents(2);
    for (const auto& [u, v] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) coordinates->InsertNextTuple2(u, v);
    vtkNew<vtkCellArray> faces;
    faces->InsertNextCell({0, 1, 2, 3});
    vtkNew<vtkPolyData> quad;
    quad->SetPoints(m_corners);
    quad->SetPolys(faces);
    quad->GetPointData()->SetTCoords(coordinates);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(quad);
    m_texture->SetInputData(m_image);
    m_texture->SetColorModeToDirectScalars();
    m_texture->InterpolateOff();
    m_actor->SetMapper(mapper);
    m_actor->SetTexture(m_texture);
    m_actor->GetProperty()->LightingOff();
    m_actor->PickableOff();
    m_actor->UseBoundsOff();  // fitting the camera is about what lies on the plane
    m_actor->ForceOpaqueOn();
}

SlicePicture::~SlicePicture() = default;
vtkActor* SlicePicture::Actor() const {
    return m_actor;
}

bool SlicePicture::Update(const VoxelGrid& grid, const SliceFrame& frame, const GreyWindow& window) {
    const bool moved = frame != m_frame;
    if (!moved && window == m_window) return false;
    if (moved) SampleSlice(grid, frame, m_values);
    m_frame = frame;
    m_window = window;
    PaintGrey(m_values, window, m_pixels);

    vtkNew<vtkUnsignedCharArray> pixels;
    pixels->SetNumberOfComponents(4);
    pixels->SetArray(reinterpret_cast<unsigned char*>(m_pixels.data()), vtkIdType(m_pixels.size() * 4), 1);
    m_image->SetDimensions(frame.Width, frame.Height, 1);
    m_image->GetPointData()->SetScalars(pixels);
    m_image->Modified();
    return true;
}

void SlicePicture::Place(vtkCamera* camera, int width, int height) {
    const VolumePoint focal = VolumePoint::From(camera->GetFocalPoint());
    const VolumeVector away = VolumeVector::From(camera->GetDirectionOfProjection());
    const VolumeVector right = Unit(Cross(away, VolumeVector::From(camera->GetViewUp())));
    const VolumeVector up = Cross(right, away);
    const double halfHeight = camera->GetParallelScale(), halfWidth = halfHeight * width / std::max(1, height);
    double range[2];
    camera->GetClippingRange(range);
    const VolumePoint centre = focal + away * ((range[1] - camera->GetDistance()) * 0.999);
    const double sides[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (int i = 0; i < 4; ++i) {
        const VolumePoint corner = centre + right * (sides[i][0] * halfWidth) + up * (sides[i][1] * halfHeight);
        m_corners->SetPoint(i, corner.v);
    }
    m_corners->Modified();
}
