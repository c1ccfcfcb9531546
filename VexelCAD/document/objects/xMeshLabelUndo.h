#pragma once

#include <array>

#include "VexelCAD/document/objects/xMeshLabel.h"

/// Only points move: make the record, then move them and call PointsModified. The callback hears of each undo (true)
/// and redo (false).
class xMeshLabelModifyUndo : public xUndoData {
public:
    explicit xMeshLabelModifyUndo(xMeshLabel* label, std::function<void(xMeshLabel*, bool)> callback = {});
    void OnUndo() override { Swap(true); }
    void OnRedo() override { Swap(false); }
    unsigned long long GetMemory() const override;
    vtkPoints* GetPoints() const { return m_points; }

private:
    void Swap(bool undo);
    xMeshLabel* m_label;
    vtkSmartPointer<vtkPoints> m_points;
    std::function<void(xMeshLabel*, bool)> m_callback;
};

/// Points, triangles and all that goes with them: make the record, then change the mesh in place.
class xMeshLabelReshapeUndo : public xUndoData {
public:
    explicit xMeshLabelReshapeUndo(xMeshLabel* label) : m_label(label), m_content(label->CopyContent()) {}
    void OnUndo() override { m_label->ExchangeContent(m_content); }
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_content.GetMemory(); }

private:
    xMeshLabel* m_label;
    xMeshContent m_content;
};

/// Gives the label another mesh, which lies in its frame or in the world. The given mesh stays as it is. A mask of the
/// right length becomes the new protection mask.
class xMeshLabelUpdateUndo : public xUndoData {
public:
    xMeshLabelUpdateUndo(xMeshLabel* label, xPolyData* mesh, bool inWorld = false,
                         const std::vector<unsigned char>& protectionMask = {});
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_content.GetMemory(); }

private:
    xMeshLabel* m_label;
    xMeshContent m_content;
    std::array<double, 3> m_origin;
};

/// Turns the surface inside out.
class xMeshLabelFlipNormalsUndo : public xUndoData {
public:
    explicit xMeshLabelFlipNormalsUndo(xMeshLabel* label) : m_label(label) {}
    void OnInitialize() override;
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }

private:
    xMeshLabel* m_label;
};

/// Gives the object another frame while the surface stays where it is in the world.
class xMeshLabelOrientationUndo : public xUndoData {
public:
    xMeshLabelOrientationUndo(xMeshLabel* label, vtkTransform* frame);
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_content.GetMemory(); }

private:
    xMeshLabel* m_label;
    /// Kept whole: turning points there and back again would wear them.
    xMeshContent m_content;
    vtkSmartPointer<vtkMatrix4x4> m_matrix;
    std::array<double, 3> m_pivot;
};

/// Gives the surface a material, and back its colour and light.
class xMeshLabelCurvatureRenderingUndo : public xUndoData {
public:
    xMeshLabelCurvatureRenderingUndo(xMeshLabel* label, TCurvatureRendering material);
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }

private:
    xMeshLabel* m_label;
    TCurvatureRendering m_kept;
    xColor m_color;
};

/// Shows or hides the colours of the points.
class xMeshLabelEnableTextureColorUndo : public xUndoData {
public:
    xMeshLabelEnableTextureColorUndo(xMeshLabel* label, bool enable) : m_label(label), m_kept(enable) { OnUndo(); }
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }

private:
    xMeshLabel* m_label;
    bool m_kept;
};

/// Any code at all, run on undo and redo alike.
class xLambdaExecuteUndo : public xUndoData {
public:
    explicit xLambdaExecuteUndo(std::function<void()> function) : m_function(std::move(function)) {}
    void OnUndo() override { m_function(); }
    void OnRedo() override { m_function(); }

private:
    std::function<void()> m_function;
};
