/*
 * Starts the registered tools one after another on a document that holds a scan and a wax body,
 * and compares the document before and after. The fixture makes and selects both objects; the
 * tests then loop over the tool kinds, start a tool, and close it with ResetTools. One test plays
 * a script of mouse, key and undo steps and takes the whole history back, one inspects the
 * controls of the tool's panel, and one starts tools with nothing selected. All work on the input
 * mode and undo manager that xDocument hands out.
 */
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/gui/edit/tests/ScanToEdit.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/gui/params/xParamsParsing.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "foundation/widgets/Look.h"

namespace {

/// All that a tool may not leave behind.
struct Look {
    explicit Look(const xVisualObject& object)
        : render(object.GetRender()),
          visible(object.GetVisibility()),
          pickable(object.GetPickable()),
          opacity(object.GetOpacity()),
          color(object.GetColor()) {}
    // Compares member by member and exactly: an opacity of 0.5 put back as 0.4999 is a difference.
    bool operator==(const Look&) const = default;
    int render;
    bool visible, pickable;
    double opacity;
    xColor color;
};

struct EveryTool : ScanToEdit {
    EveryTool() {
        // The tests loop over what is registered, so a family of tools left out here and in the
        // base would go untested without a failure.
        RegisterAreaTools();
        mayRefuse = true;
        // Starting a running timer restarts it: a dialog is now closed after about 20 ms, not the
        // 2 seconds set by the base, which would add up over the tools.
        watch.start(20);
        kit::Show(window, {760, 420});  // there are many tools to draw
        const auto wax =
            std::make_shared<xVolumeLabel>("Wax", TCADObjectType::Generic, document.GetFirstAvailableObjectId());
        EXPECT_TRUE(xVolumeLibrary::MeshVolumeOffset(Sphere(4, 20).get(), wax->GetVolume(), 0, true, 2, 40));
        float* const voxels = static_cast<float*>(wax->GetVolume()->GetScalarPointer());
        // The cast above checks nothing, so this needs a volume with one float per point. The
        // signs are turned before Reconstruct, so that it works on the final values.
        for (vtkIdType i = 0; i < wax->GetVolume()->GetNumberOfPoints(); ++i) voxels[i] = -voxels[i];
        vtkNew<vtkTransform> place;
        // The first test grabs the wax at (-16, -12, 9), 4 above this place along z; change the
        // two together.
        place->Translate(-16, -12, 5);
        wax->SetTransform(place);
        wax->Reconstruct();
        body = wax.get();
        document.AddVisualObject(wax, false);
        xSelection both;
        both.Add(scan);
        both.Add(body);
        document.SetSelection(both, nullptr, false);
        xDocument::GetDocumentState()->SceneRepaint(true);
    }

    // Start parameters: those for the scan, plus the id of the wax body. Each call makes a new
    // set, as SetTool takes the pointer over.
    std::unique_ptr<xObject> Fitting() const {
        auto parameters = ToolFor(scan);
        parameters->SetProperty("VolumeLabel", body->GetId());
        return parameters;
    }
    /// What is in the document: shapes, places and how many objects.
    std::vector<unsigned long long> Content() const {
        // Each object adds 17 numbers, one for the mesh and 16 for the matrix, so two objects make
        // 34. A lost, added or reordered object shows up too, and so does a matrix that comes back
        // only nearly equal.
        std::vector<unsigned long long> content;
        for (const auto& object : document.GetVisualObjects()) {
            content.push_back(object->GetMesh()->GetHash(0));
            for (int i = 0; i < 16; ++i)
                content.push_back(std::hash<double>()(object->GetTransform()->GetMatrix()->GetData()[i]));
        }
        return content;
    }

    xVolumeLabel* body = nullptr;
};

}  // namespace

/// Whatever the user does, and whenever the tool is closed: nothing is left of a tool but steps of the history, which
/// take the document back exactly.
TEST_F(EveryTool, LeavesOnlyWhatCanBeUndone) {
    xInputMode& mode = *xDocument::GetInputMode();
    xUndoManager& history = *xDocument::GetUndoManager();
    const auto content = Content();
    const Look scanned(*scan), waxed(*body);
    // Projected once, with the view as it stands now. MakeScan has a hole of radius 2.2 round
    // (-10, 0), so x = -12.2 is on its edge.
    const ml::vec3d rim = At({-12.2, 0, 5}), middle = At({0, 0, 6}), beside = At({15, -8, 2}), wax = At({-16, -12, 9});
    // Asked anew before each event, as the one before may have closed or replaced the tool.
    // Without a tool that takes input this is null and the event is skipped.
    const auto tool = [&] { return dynamic_cast<xToolInput*>(mode.GetToolWidget()); };
    const auto drag = [&](const ml::vec3d& from, const ml::vec3d& to, TModifierKeys keys) {
        const auto x = [](const ml::vec3d& p) { return static_cast<int>(p.x); };
        const auto y = [](const ml::vec3d& p) { return static_cast<int>(p.y); };
        if (tool()) tool()->OnMouseMove(x(from), y(from), x(from), y(from), keys, &View());
        if (tool()) tool()->OnMouseLeftBeginDrag(x(from), y(from), keys, &View());
        // A drag from x = 100 to 200 passes 130 and 170 and reaches 200 before the button is let
        // go. With equal ends it is a plain click.
        for (const double t : {0.3, 0.7, 1.}) {
            const ml::vec3d at = from + (to - from) * t;
            if (tool()) tool()->OnMouseMove(x(at), y(at), x(from), y(from), keys, &View());
        }
        if (tool()) tool()->OnMouseLeftEndDrag(x(to), y(to), keys, &View());
        QApplication::processEvents();
    };
    const std::vector<std::function<void()>> script{
        [&] { drag(rim, middle, TModifierKeys::None); },
        [&] { drag(wax, wax + ml::vec3d(8, 5, 0), TModifierKeys::None); },
        [&] {
            // While the project is being saved the objects must look untouched, although the tool
            // has not been closed.
            xDocument::GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eBEGIN);
            EXPECT_EQ(Look(*scan), scanned);
            EXPECT_EQ(Look(*body), waxed);
            xDocument::GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eEND);
        },
        [&] {
            for (const int key : {Qt::Key_Alt, Qt::Key_Return, Qt::Key_Escape}) {
                if (tool()) tool()->OnKeyPress(key, false, TModifierKeys::None, &View());
                if (tool()) tool()->OnKeyRelease(key, false, TModifierKeys::None, &View());
            }
            if (tool()) tool()->OnMouseWheel(1, TModifierKeys::Shift, &View());
            drag(middle, beside, TModifierKeys::Shift);
        },
        [&] { history.Undo(); },
        [&] { drag(rim, rim, TModifierKeys::Control); },
    };
    for (const TTool kind : xInputMode::GetRegisteredTools()) {
        if (kind == xDatasetResampleWidget::Kind) continue;  // there is no CT here
        const int number = static_cast<int>(kind);
        // Two passes per tool: steps is 0, then 6, the length of the script, and 12 ends the loop.
        // With an empty script steps would stay 0 and the loop would not end.
        for (std::size_t steps = 0; steps <= script.size(); steps += script.size()) {
            SCOPED_TRACE(testing::Message() << "tool " << number << ", closed after step " << steps);
            ASSERT_TRUE(mode.SetTool(kind, Fitting()));
            QApplication::processEvents();
            for (std::size_t i = 0; i < steps; ++i) script[i]();
            if (steps == script.size()) kit::Save(window, QString("edit-tool-%1").arg(number));
            mode.ResetTools();
            QApplication::processEvents();
            EXPECT_TRUE(steps > 0 || !history.CanUndo()) << "an idle tool leaves no step";
            while (history.Undo()) {
            }
            EXPECT_EQ(Content(), content);
            EXPECT_EQ(Look(*scan), scanned);
            EXPECT_EQ(Look(*body), waxed);
            // Undone steps could still be redone, so the history is emptied for the next pass.
            history.Reset();
        }
    }
}

/// Each control is there, with its caption and unit, starts within its limits, and fits into the page.
TEST_F(EveryTool, ShowsAllOfItsPanel) {
    constexpr int Width = 238;  // of a section of the edit page, on the smallest screen
    InstallLook(*qApp);
    QWidget page;
    // Declared after page, so it is destroyed first and leaves the page's children; the other way
    // round page would delete an object on the stack.
    TActiveToolWidget tools(&page);
    auto* const column = new QVBoxLayout(&page);
    column->addWidget(&tools);
    kit::Show(page, {Width, 600});
    xInputMode& mode = *xDocument::GetInputMode();
    for (const TTool kind : xInputMode::GetRegisteredTools()) {
        SCOPED_TRACE(static_cast<int>(kind));
        mode.SetTool(kind, Fitting());
        QApplication::processEvents();
        const auto* const tool = dynamic_cast<xWidget*>(mode.GetToolWidget());
        if (!tool) continue;
        EXPECT_FALSE(tool->GetLabel().isEmpty());
        for (const TWidgetParam& part : const_cast<xWidget*>(tool)->GetPanel())
            for (const auto& element : xParamsParsing::ParseToolGuiInfo(part.mParams, TParamsGroup::NONE).mElements) {
                SCOPED_TRACE(element.Name.toStdString());
                const auto* const control = tools.findChild<QWidget*>(element.Name);
                ASSERT_TRUE(control);
                QStringList texts;
                for (const QLabel* const text : control->findChildren<QLabel*>()) texts << text->text();
                const auto check = [&]<class T>(T) {
                    // Calls the getter by its name: element Radius and Min give GetRadiusMin. If
                    // the call fails, value stays as it came in, so missing limits read 0 and 0
                    // and fail the first check below.
                    const auto get = [&](const char* what, auto value) {
                        QMetaObject::invokeMethod(part.mParams, ("Get" + element.Name + what).toUtf8(),
                                                  QReturnArgument<decltype(value)>(
                                                      QMetaType::typeName(qMetaTypeId<decltype(value)>()), value));
                        return value;
                    };
                    EXPECT_LT(get("Min", T()), get("Max", T()));
                    EXPECT_GT(get("Step", T()), 0);
                    EXPECT_GE(get("Value", T()), get("Min", T()));
                    EXPECT_LE(get("Value", T()), get("Max", T()));
                    for (const char* const text : {"Label", "UnitLabel"})
                        EXPECT_TRUE(texts.contains(get(text, QString()))) << text;
                };
                if (element.ValueType == QMetaType::Float) check(0.f);
                if (element.ValueType == QMetaType::Int) check(0);
            }
        EXPECT_LE(tools.minimumSizeHint().width(), Width) << tool->GetLabel().toStdString();
        mode.ResetTools();
    }
}

/// Started for nothing, a tool does nothing or says that it can't.
TEST_F(EveryTool, StandsAnEmptyStart) {
    xInputMode& mode = *xDocument::GetInputMode();
    // Takes back the selection made by the fixture. The tools then get either no parameters or an
    // xObject with nothing set in it.
    document.SetSelection({}, nullptr, false);
    const auto content = Content();
    const ml::vec3d at = At({0, 0, 6});
    const int x = static_cast<int>(at.x), y = static_cast<int>(at.y);
    for (const TTool kind : xInputMode::GetRegisteredTools())
        for (const bool given : {false, true}) {
            SCOPED_TRACE(static_cast<int>(kind));
            mode.SetTool(kind, given ? std::make_unique<xObject>() : nullptr);
            QApplication::processEvents();
            if (auto* const tool = dynamic_cast<xToolInput*>(mode.GetToolWidget())) {
                tool->OnMouseLeftBeginDrag(x, y, TModifierKeys::None, &View());
                tool->OnMouseMove(x + 20, y, x, y, TModifierKeys::None, &View());
                tool->OnMouseLeftEndDrag(x + 20, y, TModifierKeys::None, &View());
                QApplication::processEvents();
            }
            mode.ResetTools();
            while (xDocument::GetUndoManager()->Undo()) {
            }
            EXPECT_EQ(Content(), content);
        }
}
