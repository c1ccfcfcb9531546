/*
 * Builds a working planner host around a synthetic head, for code that needs items, views and undo
 * together. The base class gets the phantom's volume first; then the item collection takes this
 * window as its host, and panorama and items are registered. The helpers put implants, nerves and
 * pins at places known from the phantom, which At converts to the volume. The overrides answer the
 * host's calls with this window's own collection, undo list and panorama.
 */
#pragma once

#include "VexelView/core/TUndoList.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TPresenterWindowCPR.h"
#include "VexelView/views/tests/fourviews.h"
#include "testing/phantom/head.h"

/// A planning window on the synthetic patient, as small as one can be: three slices, the 3-D view or the panorama, and
/// the plan with its undo list.
class PlanWindow : public FourViews {
public:
    explicit PlanWindow(phantom::Grid grid = {{220, 200, 160}, {0.5, 0.5, 0.5}, {0, 42, 2}}, bool with3D = true)
        : FourViews(Load(Patient().Volume(grid)), with3D), Grid(grid), Items(*this) {
        RegisterPanorama(*this, Items, *Controls());
        RegisterItems(*this);
    }
    ~PlanWindow() override {
        Tools.SetTool(TActiveTool::None);
        // The layout made the panorama a child of the window, which would delete it only after
        // Items is gone. Deleting it here takes it out of the window while the items still exist;
        // without a panorama the pointer is null and nothing happens.
        delete Panorama;
    }

    static const phantom::Head& Patient() {
        // Built on first use and shared by all windows.
        static const phantom::Head head;
        return head;
    }
    static const phantom::Truth& Truth() { return Patient().Truth(); }

    /// A place of the patient in the volume.
    VolumePoint At(const phantom::Point& p) const {
        VoxelPoint voxel;
        const phantom::Point first = Grid.At(0, 0, 0);
        // Distance from the first voxel, counted in voxels: 10 mm at a spacing of 0.5 is 20.
        for (int a = 0; a < 3; ++a) voxel.v[a] = (p[a] - first[a]) / Grid.spacing[a];
        return Volume()->ConvertRaw_3D(voxel);
    }
    std::vector<VolumePoint> Along(const phantom::Line& line, int points) const {
        std::vector<VolumePoint> picked;
        // Both ends of the line are among the picked points: 12 out of 121 are those at 0, 10, 21
        // and so on up to 120. Asking for a single point would divide by zero, so `points` must be
        // at least 2.
        for (int i = 0; i < points; ++i) picked.push_back(At(line[i * (line.size() - 1) / (points - 1)]));
        return picked;
    }

    /// An implant whose platform stands `below` mm under the crest of a gap.
    TImplant* PlaceInGap(int fdi, double diameter, double length, double below = 0.5) {
        for (const phantom::GapTruth& gap : Truth().gaps) {
            if (gap.fdi != fdi) continue;
            TImplantInfo info;
            info.name = "Implant " + std::to_string(fdi);
            info.guid = info.name;
            info.manufacturerName = "Generic", info.modelName = "Conical";
            info.diameter = diameter, info.length = length, info.color = 0x6fc3df;
            const VolumeVector axis = VolumeVector::From(gap.axis.data());
            TImplant* const implant = Items.AddImplant(info);
            // The axis points out of the bone, so subtracting moves the platform down from the
            // crest.
            implant->CreateImplantAt3DPoint(At(gap.crest) - axis * Volume()->ConvertScalar_mm_3D({below}).units, axis);
            return implant;
        }
        // No gap at that tooth: callers that use the result directly must name one that the
        // phantom has.
        return nullptr;
    }
    TNerve* DrawCanal(const phantom::CanalTruth& canal, TObjectType side) {
        TNerve* const nerve = Items.AddNerve();
        nerve->SetSubType(side);
        nerve->SetDiameter(2 * canal.radius);
        nerve->SetPoints(Along(canal.centre, 12));
        nerve->EndDraw();
        return nerve;
    }
    TPin* PlacePin(double diameter, double length, const VolumePoint& at, const VolumeVector& axis) {
        TPinInfo info;
        info.diameter = diameter, info.length = length;
        TPin* const pin = Items.AddPin(info);
        pin->InitVtkHandle(at, axis, {});
        pin->EndDraw();
        return pin;
    }
    /// Puts the panorama along the lower arch in the place of the coronal view.
    void ShowPanorama() {
        // Null until now, which the overrides below allow for. Call this once per window, as a
        // second call would replace the pointer.
        Panorama = new TPresenterWindowCPR(*this, &Window);
        Panorama->CreatePresenterWindow(TImageType::CPR, Volume());
        static_cast<QGridLayout*>(Window.layout())->addWidget(Panorama, 2, 0, 1, 2);
        TCPRCurve* const curve = AddCprCurve(*this, "Mandible_CPR");
        for (const VolumePoint& point : Along(Truth().lowerArch, 11)) curve->AppendPoint(point);
        curve->EndDraw();
    }

    TObject3DCollection* Items3D() const override { return const_cast<TItem3DCollection*>(&Items); }
    IxPresenterWindow* FindPresenterWindow(TImageType type, bool any) const override {
        return type == TImageType::CPR ? Panorama : FourViews::FindPresenterWindow(type, any);
    }
    void Draw() override {
        FourViews::Draw();
        if (Panorama) Panorama->DrawWidget(1);
    }
    void SetIsSceneChanged() override {
        if (Space) Space->Widget3D()->SetIsSceneChanged(true);
    }
    int StartUndoOperation(TUndoObject* object, const QString& name, int kind) override {
        return Undo.StartUndoOperation(object, name, kind);
    }
    bool EndUndoOperation(int number, int kind) override { return Undo.EndUndoOperation(number, kind); }
    // Kept instead of shown, so that a test can look at them and no dialog waits for an answer.
    void ShowWarning(const QString& text) override { Warnings << text; }

    phantom::Grid Grid;
    TUndoList Undo;
    QStringList Warnings;
    TPresenterWindowCPR* Panorama = nullptr;
    // Declared last, so it is built after the undo list and the warnings and destroyed before
    // them.
    TItem3DCollection Items;
};
