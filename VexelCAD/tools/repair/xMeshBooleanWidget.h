#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMeshBooleanParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Operation, QObject::tr("Operation"), {0, 1, 2, 3, 4},
                   {QObject::tr("Merge to..."), QObject::tr("Subtract from..."), QObject::tr("Intersect with..."),
                    QObject::tr("Remove intersections with..."), QObject::tr("Cut with surface...")},
                   0, -1)
    PARAM_COMBOBOX(ObjectB, QObject::tr("Object B"), {}, {}, 0, -1)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, 0, 10, 0.05f, -1)
    PARAM_NUMBER(float, Roundness, QObject::tr("Roundness"), "mm", 0, 0, 1, 0.01f, -1)
    PARAM_SWITCH(CreateNewObject, QObject::tr("Copy the result as a new Object"), true, -1)
    PARAM_SWITCH(RemoveSmallParticles, QObject::tr("Automatically remove isolated components"), false, -1)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), -1)
};

/// Combines an object with another one that the user chooses. The result has the colours of both; it is an object of
/// its own, or takes the place of the one that the operation names last. The tool stays on: whatever is changed
/// afterwards shows both objects again, for another try.
class xMeshBooleanWidget : public xMeshEditWidget, private IxUndoManagerEvent {
public:
    static constexpr TTool Kind{112};

    explicit xMeshBooleanWidget(xMeshLabel* object);
    ~xMeshBooleanWidget() override;

    QString GetLabel() const override { return QObject::tr("Mesh Boolean"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

    /// Implants, pins and abutments of the plan are what they are: no design makes them anew.
    static bool IsFor(const xVisualObject& object);

    /// The user wants to begin with another object. Only offered when someone does that.
    std::function<void(int object)> OwnChosen;
    /// What he has chosen besides, which goes along then.
    struct Choice {
        int operation = 0, other = -1;
    };
    Choice GetChoice() const;
    void SetChoice(const Choice& choice);

private:
    enum class BooleanOperationType { Merge, Subtract, Intersect, RemoveIntersections, CutWithSurface };
    void Apply();
    /// The one that changes by the operation.
    xMeshLabel* FindTarget() const;
    /// Both objects shine through each other, and can be combined.
    void Prepare();
    void ListObjects();
    void OnUndoManagerUndoRedoStart(IxUndoManagerEvent*, TUndoManager) override;
    void OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager) override {}
    void OnUndoManagerPop(IxUndoManagerEvent*) override {}
    /// Of this object's mesh, in the world, with the other one.
    Status Combine(xPolyData& own, xMeshLabel* other, xPolyData* result, Job& job) const;

    xMeshBooleanParams m_params;
    Remembered m_remembered{"Boolean"};
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
    int m_result = -1;  ///< the object that was made last
};
