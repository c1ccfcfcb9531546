#pragma once

#include <optional>

#include "VexelCAD/reconstructions/crowns/Attachments.h"
#include "VexelCAD/tools/barparts/xBarAttachmentsWidget.h"

/// What stands on a body, with what snaps onto it.
struct ManagedItem {
    QString name;
    std::vector<xMeshLabel*> parts;
    std::function<void()> remove;
};

/// What the user does with attachments on the finished bodies of a jaw, while its tool is on.
class AttachmentPlacing : public qv::enable_dispatch_t {
public:
    /// Starts the tool on one of the bodies. As long as there are no finished ones, they are put on this one, and
    /// become part of it when it is finished.
    AttachmentPlacing(Reconstruction<CrownDesign>& workflow, int jaw, const xMeshLabel& body, QWidget* window);
    ~AttachmentPlacing();

    std::vector<ManagedItem> List();
    /// In which direction new ones stand at a place. Empty: all alike.
    std::function<ml::vec3d(const ml::vec3d& place)> AxisAt;
    /// Gives those handles that stand and are seen.
    void Follow();

    /// Upright over the origin. Nothing when the user chose none.
    struct Chosen {
        MeshPtr body, housing, matrix;
        bool subtract = false;  ///< the library says so
    };
    using Choose = std::function<std::optional<Chosen>(QWidget* window)>;
    static Choose FromLibrary, Primitive;  ///< set by who has the dialogs

private:
    std::vector<vtkActor*> FinishedBodies() const;
    void Add(const Choose& choose, bool bought);
    void Put(const Chosen& chosen, bool bought, const ml::frame& place);
    void Remove(const QString& what, std::optional<bool> lastBought);
    void TurnToView();
    void Finalize();
    bool Change(const QString& what, const Act<CrownDesign>& act);
    CrownDesign Design() const { return m_workflow.TakeJaw(m_jaw); }
    /// By their numbers.
    std::map<int, xBarAttachmentsWidget::Parts> Standing(const CrownDesign& design) const;
    /// As it stands now.
    static ml::vec3d AxisOf(const BarAttachment& how, const xMeshLabel& object);

    Reconstruction<CrownDesign>& m_workflow;
    const int m_jaw;
    const int m_body;
    QWidget* const m_window;
};
