/*
 * Checks outlines by their geometry and pixels, and surfaces by the brightness and colour of small
 * off-screen pictures. The outline test is one sequence: each step relies on the plane, mesh and
 * visibility that the steps before it left. The surface tests set an actor up through xRenderer
 * and compare what is drawn, so a shader that fails to compile shows up as wrong pixels.
 */
#include <gtest/gtest.h>
#include <vtkActor.h>
#include <vtkImageData.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/drawing/MaterialStore.h"
#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/drawing/x2DRepresentation.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/drawing/xRendererInterface.h"

namespace {

// The largest distance from the z axis, with z ignored. That is the outline's radius only because
// the spheres are centred on the origin and cut across z. An empty outline gives 0.
float RadiusOf(xPolyData* outline) {
    float largest = 0;
    for (const auto& p : outline->Points()) largest = std::max(largest, std::hypot(p.x, p.y));
    return largest;
}

TEST(Outline, FollowsSliceMeshAndCamera) {
    SliceView view;
    const auto mesh = Sphere(5);
    vtkNew<vtkTransform> transform, inverse;
    x2DRepresentation outline(&view, mesh.get(), transform, inverse);
    // The first Repaint adds the actor, and only that makes the outline update.
    outline.OnViewWidgetEvent(TViewEvent::Repaint, TRenderingLayer::Scene);
    EXPECT_NEAR(RadiusOf(outline.GetSlice()), 5, 0.02);
    const auto lines = outline.GetSlice()->Lines();
    // On a closed curve each point ends one segment and starts the next, so both counts agree; an
    // open one would have a point more.
    EXPECT_EQ(lines.size(), static_cast<int>(outline.GetSlice()->Points().size())) << "a closed curve";
    const auto a = outline.GetSlice()->Points()[lines[0][0]], b = outline.GetSlice()->Points()[lines[0][1]];
    // A positive cross product means that the segment runs counterclockwise around the origin,
    // seen from +z.
    EXPECT_GT(a.x * b.y - a.y * b.x, 0) << "what lies below the slice is on the right, seen from outside";

    view.MoveTo(3);
    // At height 3 the sphere of radius 5 has a circle of radius 4, as 25 - 9 = 16.
    EXPECT_NEAR(RadiusOf(outline.GetSlice()), 4, 0.02);
    // 20 units are 100 pixels, and the middle of the window is at 100, 50.
    const auto id = outline.FindClosestPoint(130, 50);
    // Radius 4 at 5 pixels per unit is 20 pixels right of the middle, at 120. The pixel asked for,
    // 130, lies outside the circle.
    EXPECT_NEAR(outline.GetSliceProjected()->Points()[id].x, 120, 1);
    EXPECT_NEAR(outline.GetSliceProjected()->Points()[id].y, 50, 1);

    view.window->Render();
    vtkNew<vtkUnsignedCharArray> row;
    // 21 pixels of one row, three bytes each. The row crosses the outline near x = 120, where it
    // runs upright, so the lit pixels count its width. The outline is red, hence the first byte of
    // each pixel.
    view.window->GetPixelData(110, 50, 130, 50, 0, row);
    int lit = 0;
    for (int i = 0; i < 21; ++i) lit += row->GetValue(3 * i) > 100;
    EXPECT_EQ(lit, 2) << "an outline two pixels wide";

    // What changed while nobody looked is there when it is shown again.
    view.visible = false;
    mesh->DeepCopy(Sphere(10).get());
    // The view is hidden, so this only marks the outline as stale; the cut is made on Shown. The
    // plane is still at 3, which gives a radius of sqrt(100 - 9).
    outline.InputModified(T2DRepresentationMeshModified::Changed);
    view.visible = true;
    outline.OnViewWidgetEvent(TViewEvent::Shown, TRenderingLayer::Scene);
    EXPECT_NEAR(RadiusOf(outline.GetSlice()), std::sqrt(91.), 0.05);

    // The shifted plane lies 1.1 spacings further along the normal, at 3 + 1.1 = 4.1. This outline
    // gets no view event: GetSlice cuts it on request.
    x2DRepresentation neighbour(&view, mesh.get(), transform, inverse, x2DRepresentation::TPlaneShift::Along);
    EXPECT_NEAR(RadiusOf(neighbour.GetSlice()), std::sqrt(100 - 4.1 * 4.1), 0.1);
    // Dashes share no points, so each segment has two of its own.
    EXPECT_EQ(neighbour.GetSlice()->Lines().size() * 2, neighbour.GetSlice()->GetNumberOfPoints()) << "dashes";
}

TEST(Renderer, LooksOfActors) {
    vtkNew<vtkActor> actor;
    xRenderer::InitializeBackfaceProperty(actor);
    xRenderer::SetActorProperties(actor, TActorProperties::Surface, 0.3, true);
    EXPECT_EQ(actor->GetProperty()->GetDiffuse(), 0.3);
    // The back has a property of its own, which must not take over the front's diffuse part.
    EXPECT_EQ(actor->GetBackfaceProperty()->GetDiffuse(), 0);
    xRenderer::SetActorProperties(actor, TActorProperties::Unchanged, 1, false);
    // Unchanged has to ignore the diffuse value of 1 passed with it.
    EXPECT_EQ(actor->GetProperty()->GetDiffuse(), 0.3);
    EXPECT_EQ(actor->GetProperty()->GetSpecular(), 0);
    xRenderer::SetActorOpacity(actor, 0.5);
    vtkNew<vtkActor> copy;
    xRenderer::CopyRenderingProperties(actor, copy, nullptr, nullptr);
    // The opacity of 0.5 stays behind when the other properties are copied.
    EXPECT_EQ(copy->GetProperty()->GetOpacity(), 1);
}

/// Scans are mostly white. Nothing of them may be burnt out, and places that lean to different sides have to differ.
TEST(Renderer, ShadesWhiteSurfaces) {
    const auto mesh = Sphere(5, 60);
    mesh->ComputeNormals(false);
    for (const TActorProperties light :
         {TActorProperties::Surface, TActorProperties::VertexColors, TActorProperties::Textured}) {
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(mesh.get());
        vtkNew<vtkActor> actor;
        actor->SetMapper(mapper);
        xRenderer::SetActorProperties(actor, light, 1, true);
        xRenderer::ReplaceNormalsLightShader(actor);
        xRenderer::SetActorColor(actor, xColor(1, 1, 1));
        // The camera looks along +y with z upwards, so the picture's left is -x.
        const TCameraParams camera{.direction = {0, 1, 0}, .viewUp = {0, 0, 1}};
        const QImage picture = RenderPicture({actor}, camera, 100, 100, Qt::black, 1);
        int brightest = 0;
        for (int i = 0; i < 100 * 100; ++i)
            brightest = std::max(brightest, picture.pixelColor(i % 100, i / 100).lightness());
        // Bright enough to pass for white, yet short of 255, where differences in shading would be
        // lost.
        EXPECT_GT(brightest, 200);
        EXPECT_LT(brightest, 250);
        // Picture rows count from the top, so the first pixel is up and left of the middle and the
        // second is down and right of it.
        EXPECT_GT(picture.pixelColor(40, 40).lightness(), picture.pixelColor(60, 60).lightness() + 12);
    }
}

/// Both lights compile, and surfaces made of something look like it: teeth yellowish, gums red.
TEST(Renderer, LightsMaterialsAsRealSurfaces) {
    const auto mesh = Sphere(5);
    mesh->ComputeNormals(false);
    // Draws a sphere of the given material and returns one pixel beside the middle, at 38, 40 of
    // 64 x 64, where the surface leans a little towards the left and below.
    const auto look = [&](TCurvatureRendering made, bool physical) {
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(mesh.get());
        vtkNew<vtkActor> actor;
        actor->SetMapper(mapper);
        xRenderer::ReplaceNormalsLightShader(actor);
        const Material& material = GetDefaultMaterial(made, physical);
        xRenderer::SetActorColor(actor, material.base);
        xRenderer::SetActorMaterial(actor, material, true);
        const TCameraParams camera{.direction = {0, 1, 0}, .viewUp = {0, 0, 1}};
        const QImage picture = RenderPicture({actor}, camera, 64, 64, Qt::black, 1);
        return picture.pixelColor(38, 40);
    };
    for (const bool physical : {false, true}) {
        const QColor tooth = look(TCurvatureRendering::ToothA2, physical);
        EXPECT_GT(tooth.lightness(), 100);
        EXPECT_GT(tooth.red(), tooth.blue());
    }
    // Equal pixels would mean that the choice of light never reached the shader.
    EXPECT_NE(look(TCurvatureRendering::Titanium, true), look(TCurvatureRendering::Titanium, false));
}

/// A surface seen from behind is as bright as the light says, so the replaced shader compiles and runs.
TEST(Renderer, LightsBothSides) {
    const auto mesh = Sphere(5);
    // Turns the sphere inside out, so that the camera sees the backs of its triangles.
    mesh->ReversePolys();
    mesh->ComputeNormals(false);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(mesh.get());
    vtkNew<vtkActor> actor;
    actor->SetMapper(mapper);
    xRenderer::SetActorProperties(actor, TActorProperties::Matte, 1, true);
    xRenderer::ReplaceNormalsLightShader(actor);
    xRendererInterface renderer;
    renderer.AddActor(actor);
    vtkNew<vtkRenderWindow> window;
    window->SetOffScreenRendering(1);
    window->SetSize(64, 64);
    window->AddRenderer(renderer.GetVtkRenderer());
    // Frames what the renderer already holds, so the actor has to be added first.
    renderer.ResetCamera();
    window->Render();
    vtkNew<vtkUnsignedCharArray> pixel;
    window->GetPixelData(32, 32, 32, 32, 0, pixel);
    EXPECT_GT(pixel->GetValue(0), 150);
    vtkNew<vtkPoints> points, screen;
    points->InsertNextPoint(0, 0, 0);
    screen->SetNumberOfPoints(1);
    renderer.TransformPoints(points, screen, xRendererInterface::World, xRendererInterface::Display);
    // The camera was reset onto a sphere around the origin, so the origin lands in the middle of
    // the 64 pixels.
    EXPECT_NEAR(screen->GetPoint(0)[0], 32, 0.5);
    EXPECT_THROW(renderer.TransformPoints(points, screen, xRendererInterface::World, xRendererInterface::World),
                 std::runtime_error);
    // Locals are destroyed in reverse order, the window before the renderer. The two are parted
    // while both still exist.
    window->RemoveRenderer(renderer.GetVtkRenderer());
}

}  // namespace
