#pragma once

#include "VexelCAD/tools/abutments/ChannelHandles.h"
#include "VexelCAD/tools/abutments/FlatTopHandles.h"
#include "VexelCAD/tools/abutments/RingHandles.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

/// Shapes the surface of an object by its control rings. Who switches the tool on knows how the surface follows them,
/// keeps each edit as a step, and shows the rings again when they have changed, also through undo.
class RingsWidget : public xMeshEditWidget {
public:
    explicit RingsWidget(xMeshLabel* surface);
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    ~RingsWidget() override;

    /// What the surface becomes with other rings, for the eye while these are dragged.
    std::function<xPolyDataPtr(const abutments::Rings&)> Follow;
    std::function<void(const abutments::Rings&)> Keep;
    void SetRings(abutments::Rings rings, const ml::vec3f& axis, std::size_t first, std::size_t count) {
        m_handles.SetRings(std::move(rings), axis, first, count);
    }
    void SetWay(RingHandles::Way way) { m_handles.SetWay(way); }
    void FollowLine() { m_handles.FollowLine(); }
    /// Lines on the surface that nobody moves: where the screw channel comes out, and the wall around it.
    void SetCurves(const std::vector<abutments::Ring>& channel, const std::vector<abutments::Ring>& wall);

    /// An arrow for the way in which a crown goes onto what stands there.
    void ShowDirection(const ml::vec3f& foot, const ml::vec3f& up);

    /// Other objects that a press chooses, each with a number and perhaps a name beside it.
    struct Choice {
        xMeshLabel* object;
        int number;
        ToolLabels::Label label;
    };
    std::function<void(int number)> Chosen;
    void SetChoices(std::vector<Choice> choices);
    /// Handles around an object that stands on the surface; null takes them away.
    void Move(xMeshLabel* object);
    ChannelHandles& GetChannel() { return m_bend; }

    /// Something new follows the mouse over the surface, as `make` says it stands there, and a press hands it to `put`.
    /// Nulls end that.
    using MakeThere = std::function<xPolyDataPtr(const ml::vec3f& place, const ml::vec3f& normal)>;
    void Place(MakeThere make, std::function<void(std::shared_ptr<xPolyData>)> put);

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void ShowFollowing(const abutments::Rings& rings);
    void ShowObject();
    xPolyDataPtr MakeAt(int x, int y, const xViewWidget* view) const;

    RingHandles m_handles;
    ChannelHandles m_bend;
    MakeThere m_make;
    std::function<void(std::shared_ptr<xPolyData>)> m_put;
    vtkNew<vtkPolyData> m_following, m_channel, m_wall, m_new, m_arrow;
    ToolActors m_actors;
    ToolLabels m_names;
    std::vector<Choice> m_choices;
    xMeshLabelTransformWidget* m_mover = nullptr;
    bool m_hidden = false;
};

class xEditEmergencyProfilesWidget : public RingsWidget {
public:
    static constexpr TTool Kind{76};
    using RingsWidget::RingsWidget;
    QString GetLabel() const override { return QObject::tr("Edit Emergence Profiles"); }
};

class xCrownBridgeAbutmentsWidget : public RingsWidget {
public:
    static constexpr TTool Kind{81};
    using RingsWidget::RingsWidget;
    QString GetLabel() const override { return QObject::tr("Abutments"); }
};

/// For anatomical abutments: their shape comes from the crown, and from planes that cut them off.
class xShrinkingAbutmentsWidget : public RingsWidget {
public:
    static constexpr TTool Kind{77};
    explicit xShrinkingAbutmentsWidget(xMeshLabel* surface) : RingsWidget(surface) { m_parts.Add(m_planes); }
    QString GetLabel() const override { return QObject::tr("Shrinking Abutments"); }
    FlatTopHandles& GetPlanes() { return m_planes; }

private:
    FlatTopHandles m_planes;
};

/// Lets the input mode make the tools.
void RegisterAbutmentTools();
