#pragma once

#include <QDialog>
#include <memory>

#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"

class ObjectsPreview;
class QListWidget;
class xMeshLabel;
class xReconstruction;
class xVisualObject;

/// Lets the user choose another work of the project by the ways to its screws, which it shows beside the waxups that
/// are to get them.
class TImportScrewAccessWidget : public QDialog {
public:
    /// Nothing when cancelled.
    static std::optional<AbutmentPlans> Ask(const xReconstruction& workflow,
                                            const std::vector<ScrewSources::Source>& sources, QWidget* parent);

private:
    TImportScrewAccessWidget(const xReconstruction& workflow, const std::vector<ScrewSources::Source>& sources,
                             QWidget* parent);
    void LoadObjects();

    const std::vector<ScrewSources::Source>& m_sources;
    std::vector<const xVisualObject*> m_context;
    std::vector<std::shared_ptr<xMeshLabel>> m_channels;
    QListWidget* lstObjects;
    ObjectsPreview* m_preview;
};
