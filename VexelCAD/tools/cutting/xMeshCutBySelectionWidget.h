#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"

/// What the tools have in common that mark a part of a surface and then cut it away, or push it out.
class xMeshCutBySelectionWidget : public xMeshEditWidget {
public:
    /// `Offset` among the parameters makes the tool push the part out.
    xMeshCutBySelectionWidget(xMeshLabel* object, TAreaSelectionMode mode, const xObject* parameters);

    std::function<void()> finishedCallback;  ///< in place of the tool's end
    xAreaSelectionWidget& GetArea() { return m_area; }

    QString GetLabel() const override;

protected:
    struct Work {
        bool closeHole = false, saveCutPart = false;  ///< for cuts
        float offset = 0, transition = 1.5f;          ///< in mm
        bool separate = false, boundaryProtection = false;
    };
    /// Binds the buttons and switches that all these tools' panels have. `work` tells what the panel asks for.
    template <class Params>
    void Connect(Params& params, const xObject* parameters, std::function<Work()> work);

    const bool m_offset;

private:
    void Run(const Work& work);
    bool Cut(const Work& work);
    bool Offset(const Work& work);

    BorrowedLook m_shown;
    xAreaSelectionWidget m_area;
};

inline bool Asks(const xObject* parameters, const QString& name) {
    return parameters && parameters->GetProperty(name).toBool();
}

template <class Params>
void xMeshCutBySelectionWidget::Connect(Params& params, const xObject* parameters, std::function<Work()> work) {
    params.SetCloseHoleVisible(!m_offset && Asks(parameters, "CloseHole"));
    params.SetSaveCutPartVisible(!m_offset && Asks(parameters, "SaveCutPart"));
    params.SetSaveOffsetPartVisible(m_offset && Asks(parameters, "SaveOffsetPart"));
    params.SetOffsetVisible(m_offset);
    if (m_offset) params.Cut.Label = QObject::tr("Offset");
    params.ClearArea.InvokeCallback = [this] { m_area.ClearSelection(); };
    params.Invert.InvokeCallback = [this] { m_area.InvertSelection(); };
    params.SelectAll.InvokeCallback = [this] { m_area.SelectAll(); };
    Bind(params.Cut, [this, work] { Run(work()); });
}
