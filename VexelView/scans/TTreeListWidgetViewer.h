#pragma once

#include <QPointer>
#include <memory>
#include <vector>

#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/objecttree/ObjectTree.h"

class PlanStep;
class TMainForm;
class TObject3D;

/// The plan's objects as a tree over the 3-D view, with the measurements: a click on one of these brings its view back.
class TTreeListWidgetViewer : public ObjectTree, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    explicit TTreeListWidgetViewer(TMainForm& form);
    ~TTreeListWidgetViewer() override;

    /// As soon as the window has a 3-D view, and in each that it gets later.
    static void ShowOverSpace(TMainForm& form);

    void DeleteSelected() override;

private:
    /// A kind of objects, or one of them.
    struct Kind {
        QString Title;
        std::vector<std::pair<QString, TObject3D*>> Objects;
        bool operator==(const Kind&) const = default;
    };
    std::vector<Kind> Collect() const;
    void Follow();
    void LoadObjects(const std::vector<Kind>& kinds);
    TObject3D* ObjectOf(const QModelIndex& row) const;
    QList<TObject3D*> ObjectsOf(const QModelIndex& row) const;
    /// Of the row, or of all that are selected together with it.
    QList<TObject3D*> Together(const QModelIndex& row) const;

    void ToggleVisibility(const QModelIndex& row) override;
    void ShowMenu(const QModelIndex& row, QPoint place) override;
    void BeginFade(const QModelIndex& row) override;
    void Fade(double opacity) override;
    void EndFade() override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    TMainForm& m_form;
    std::vector<Kind> m_shown;  ///< what the rows tell; only compared, as objects may have gone
    std::vector<QPointer<TObject3D>> m_objects;
    QList<TObject3D*> m_faded;
    std::unique_ptr<PlanStep> m_fading;
    bool m_waiting = false;
};
