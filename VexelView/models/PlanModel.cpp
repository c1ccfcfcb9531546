/*
 * Connects the plan with the builder of printable models. Analogs lists the implants and pins,
 * HasAnalog asks the library about one, and AnalogOf turns its shape into a mesh and an extrusion
 * in patient millimetres. Add puts the finished model back under a free name and records what it
 * was made from.
 */
#include "VexelView/models/PlanModel.h"

#include <QCoreApplication>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

using ml::vec3d;

std::vector<TPin*> planmodel::Analogs(const TMainForm& form) {
    std::vector<TPin*> found;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        if (pin && !pin->IsDeleted() && pin->GetPolyObjectVTK()) found.push_back(pin);
    }
    return found;
}

// HasAnalog and AnalogOf both get the part from here, so the answer of the first is about the
// shape that the second reads.
static solids::ModelPart PartOf(const TPin& pin) {
    return pin.GetType() == _PIN_OBJECT ? solids::ModelPart::BottomExtrusion : solids::ModelPart::AnalogExtrusion;
}

bool planmodel::HasAnalog(const TPin& pin) {
    return solids::ModelTool(pin.GetModelInfo(), 0, pin.GetType() == _PIN_OBJECT, PartOf(pin)) != nullptr;
}

std::unique_ptr<planmodel::Analog> planmodel::AnalogOf(TPin& pin, const TRawData& volume) {
    // The shape can be read only while the tool is shown. It is therefore shown for a moment and
    // put back at the end, so nothing in between may return early.
    const bool shown = pin.GetModelToolPolyObject();
    pin.ShowModelTool(true, PartOf(pin));
    std::unique_ptr<Analog> analog;
    if (const TPolyObjectVTK* const body = pin.GetModelToolPolyObject()) {
        // Reads the body of the shown tool, so it must not be used after the last ShowModelTool.
        const auto place = [&](const vec3d& mm) { return vec3d(volume.Convert3D_mm(body->At(mm)).data()); };
        analog = std::make_unique<Analog>();
        vtkNew<vtkPoints> points;
        for (const ml::vec3f& p : body->Mesh().Points()) points->InsertNextPoint(place(vec3d(p)).data());
        analog->Body = MakePolyData();
        analog->Body->SetPoints(points);
        analog->Body->SetPolys(ml::vtk::memory::make_polys(body->Mesh().Triangles()));
        analog->Platform = place({0, 0, 0});
        // The library's own mesh is the analog alone.
        const TModelInfo& model = pin.GetModelInfo();
        // The extrusion holds a plain pointer to Body, so the Analog has to outlive its use. The
        // axis is the difference of two converted points, which drops the position: (10,20,31)
        // minus (10,20,30) gives (0,0,1).
        analog->Extrusion = {pin.GetDisplayText().toStdString(), analog->Body.get(),
                             normalized(place({0, 0, 1}) - place({0, 0, 0})), model.mesh ? model.supportLength : 0,
                             pin.GetType() == _PIN_OBJECT};
    }
    pin.ShowModelTool(shown);
    return analog;
}

static const QString name = "Model";

QString planmodel::FindFreeName(const TMainForm& form, const QStringList& teeth) {
    // A model without a display text of its own counts as "Model", because Add leaves the text of
    // the first one empty.
    const auto taken = [&](const QString& text) {
        for (const TSurface* const object : planmesh::All(form))
            if (object->GetName() == name &&
                (object->GetRawDisplayText() == text || (object->GetRawDisplayText().isEmpty() && text == name)))
                return true;
        return false;
    };
    if (!taken(name)) return name;
    // With "Model" taken, teeth 11 and 21 give "11-21", then "11-21_1" and "11-21_2". Without
    // teeth it goes on with "Model_1".
    const QString base = teeth.isEmpty() ? name : teeth.join('-');
    QString text = base;
    for (int k = 1; taken(text); ++k) text = QString("%1_%2").arg(base).arg(k);
    return text;
}

TSurface* planmodel::Add(TMainForm& form, xPolyData& model, const TSurface& scan, const std::vector<TPin*>& analogs) {
    QStringList teeth;
    for (const TPin* const pin : analogs) teeth << pin->GetName();
    const QString text = FindFreeName(form, teeth);
    std::vector<const TItem3D*> used(analogs.begin(), analogs.end());
    used.push_back(&scan);
    // This runs before planmesh::Add records its step, so undoing the model takes its text and
    // sources along.
    return planmesh::Add(form, model, name, Qt::white, [&](TSurface& object) {
        if (text != name) object.SetDisplayText(text);
        object.Record.Sources = sources::Of(used, plan::Place | plan::Shape | plan::Needed).ToText();
    });
}
