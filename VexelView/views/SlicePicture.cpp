#include "VexelView/views/SlicePicture.h"

#include <vtkFloatArray.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkProperty2D.h>
#include <vtkTexture.h>
#include <vtkTexturedActor2D.h>
#include <vtkUnsignedCharArray.h>

SlicePicture::SlicePicture()
    : m_actor(vtkSmartPointer<vtkTexturedActor2D>::New()),
      m_corners(vtkSmartPointer<vtkPoints>::New()),
      m_image(vtkSmartPointer<vtkImageData>::New()) {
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
    vtkNew<vtkPolyDataMapper2D> mapper;
    mapper->SetInputData(quad);
    vtkNew<vtkTexture> texture;
    texture->SetInputData(m_image);
    texture->SetColorModeToDirectScalars();
    texture->InterpolateOff();
    m_actor->SetMapper(mapper);
    static_cast<vtkTexturedActor2D*>(m_actor.Get())->SetTexture(texture);
    m_actor->GetProperty()->SetDisplayLocationToBackground();
    m_actor->PickableOff();
}

SlicePicture::~SlicePicture() = default;
vtkActor2D* SlicePicture::Actor() const {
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
    const double corners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int i = 0; i < 4; ++i) m_corners->SetPoint(i, corners[i][0] * frame.Width, corners[i][1] * frame.Height, 0);
    m_corners->Modified();
    return true;
}
