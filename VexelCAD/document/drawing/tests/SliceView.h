/*
 * Gives tests a slice view without widgets, drawn into an off-screen window, and closed meshes to
 * cut in it. One renderer stands for every layer and prop, so an actor added here is found
 * whichever layer is asked for. MoveTo shifts the plane and then notifies the lambdas registered
 * with the view.
 */
#pragma once

#include <gtest/gtest.h>
#include <vtkMatrix4x4.h>
#include <vtkPlane.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkSphereSource.h>

#include "VexelCAD/document/drawing/xRendererInterface.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// An axial slice in a window of 200 x 100 pixels that shows 40 x 20 mm.
struct SliceView : xView {
    SliceView() {
        // Has to be set before the first render, or a real window opens.
        window->SetOffScreenRendering(1);
        window->SetSize(200, 100);
        window->AddRenderer(renderer.GetVtkRenderer());
        GetCamera()->ParallelProjectionOn();
        GetCamera()->SetPosition(0, 0, 10);
        // Half the visible height: 20 units fill 100 pixels, so one unit is 5 pixels.
        GetCamera()->SetParallelScale(10);
        plane->SetNormal(0, 0, 1);
    }
    void MoveTo(double z) {
        plane->SetOrigin(0, 0, z);
        // Changing the plane's origin does not reach the lambdas by itself.
        Notify<std::function<void(vtkPlane*)>>(plane.Get());
    }
    TViewMode GetViewMode() const override { return TViewMode::Axial; }
    bool GetVisibility() const override { return visible; }
    xRendererInterface* GetRenderer(TRenderingLayer) const override { return &renderer; }
    xRendererInterface* FindRenderer(vtkProp*) const override { return &renderer; }
    xCameraInterface* GetCamera() const override { return renderer.GetActiveCamera(); }
    bool IsViewMode3D() const override { return false; }
    const double* GetCompositeProjectionTransformMatrix() const override {
        // The aspect of 2 has to match the window's 200 x 100. The copy keeps the returned numbers
        // from changing with the camera's next call.
        matrix->DeepCopy(GetCamera()->GetCompositeProjectionTransformMatrix(2, -1, 1));
        return matrix->GetData();
    }
    bool AddActor(vtkProp*, TRenderingLayer, TActorProperties, double, bool) const override { return false; }
    bool AddActor2D(vtkProp* actor, TRenderingLayer) const override {
        // True only for an actor that was not there yet; x2DRepresentation updates on Repaint only
        // then.
        if (renderer.HasViewProp(actor)) return false;
        renderer.AddActor2D(actor);
        return true;
    }
    bool RemoveActor(vtkProp* actor) const override {
        renderer.RemoveActor2D(actor);
        return true;
    }
    vtkPlane* GetPlane() const override { return plane; }
    double GetSliceSpacing() const override { return 1; }
    void UpdateCamera(const TCameraParams&, bool, bool) override {}

    vtkNew<vtkRenderWindow> window;
    mutable xRendererInterface renderer;
    mutable vtkNew<vtkMatrix4x4> matrix;
    vtkNew<vtkPlane> plane;
    bool visible = true;
};

// Flat facets lie slightly inside the true sphere. At radius 5 and 60 steps an edge's middle is
// about 0.007 too near the axis.
inline xPolyDataPtr Sphere(double radius, int resolution = 60) {
    vtkNew<vtkSphereSource> source;
    source->SetRadius(radius);
    source->SetThetaResolution(resolution);
    source->SetPhiResolution(resolution);
    source->Update();
    auto mesh = MakePolyData();
    EXPECT_TRUE(mesh->Adopt(source->GetOutput()));
    return mesh;
}
