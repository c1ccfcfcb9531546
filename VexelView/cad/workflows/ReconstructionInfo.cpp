/*
 * Fills a panel with what a reconstruction consists of: captioned rows in a grid and its teeth on
 * a chart for each jaw. AddRows and AddCharts have to run first, since Clear and Show use the grid
 * and both charts without checking them. Show starts from an emptied panel each time, so nothing
 * of the previous workflow remains.
 */
#include "VexelView/cad/workflows/ReconstructionInfo.h"

#include <QCoreApplication>
#include <QGraphicsView>
#include <QGridLayout>
#include <QLabel>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/MaterialChooser.h"
#include "VexelView/cad/workflows/ToothKind.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/Named.h"

// The texts are looked up in this translation context, whatever the class that shows them. Without
// a translation, the source text comes back.
static QString Text(const char* source) {
    return QCoreApplication::translate("TReconstructionSetupWizard", source);
}

void ReconstructionInfo::AddRows(QBoxLayout& column) {
    column.addWidget(m_rows = Named(new QWidget, "frmActiveReconstructionInfo"));
    m_grid = new QGridLayout(m_rows);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setColumnStretch(1, 1);
}

void ReconstructionInfo::AddCharts(QBoxLayout& column) {
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        // The jaw's value is the index, and Show relies on the upper jaw being 0 and the lower one
        // 1.
        m_charts[int(jaw)] = new TTeethView(jaw);
        page::Chart(&column, jaw == JawboneType::Maxilla ? "gwMaxilla" : "gwMandible", m_charts[int(jaw)])
            ->setInteractive(false);
    }
}

void ReconstructionInfo::Clear() {
    // The layout hands over the item but not its widget, so both are deleted. Taking from the
    // front until null empties the grid without counting.
    while (QLayoutItem* const item = m_grid->takeAt(0)) {
        delete item->widget();
        delete item;
    }
    for (TTeethView* const chart : m_charts) chart->reset();
}

void ReconstructionInfo::Show(const xReconstructionBase* shown) {
    Clear();
    bool teeth = false;
    if (shown) {
        // The lambda keeps its own row counter, which moves on after the second cell, so rows that
        // are left out leave no gaps.
        auto row = [&, at = 0](const QString& caption, const QString& value) mutable {
            m_grid->addWidget(new QLabel(caption + ':'), at, 0, Qt::AlignTop);
            auto* const text = new QLabel(value);
            text->setWordWrap(true);
            m_grid->addWidget(text, at++, 1);
        };
        // Null for other kinds of reconstruction: these get type, name and objects, while step,
        // companions, library, material and teeth are left out.
        const auto* const workflow = dynamic_cast<const xReconstruction*>(shown);
        row(Text("Type"), workflow ? Text(workflow->GetTable().name) : shown->GetElementName());
        row(Text("Name"), shown->GetName());
        if (workflow) row(Text("Step"), workflow->Title());
        for (const auto& group : shown->GetReconstructionObjects(true)) {
            if (group.hidden) continue;
            QStringList names;
            for (const xVisualObject* const object : group.objects) names << object->GetDisplayText();
            row(group.name, names.join(", "));
        }
        QStringList companions;
        if (workflow)
            for (const xVisualObject* const object : workflow->GetCompanions()) companions << object->GetDisplayText();
        if (!companions.isEmpty()) row(Text("Generic"), companions.join(", "));
        // No library, no rows. A GUID that isn't found in the folders still gets both, with
        // "Unknown" in them.
        if (const QString guid = workflow ? GetTeethLibraryGUID(*workflow) : QString(); !guid.isEmpty()) {
            const xTeethDatabase known(xTeethDatabase::Folders());
            const xTeethLibrary* const library = known.GetTeethLibrary(guid, false);
            row(Text("Teeth Library"), library ? library->name : Text("Unknown Teeth Library"));
            row(Text("Prefabricated"), !library ? Text("Unknown") : library->prefabricated ? Text("Yes") : Text("No"));
        }
        if (const auto material = workflow ? MaterialOf(*workflow) : TProductionCenterMaterial(); material.IsChosen()) {
            const QString color = material.GetSelectedMaterialColor();
            row(Text("Production Center"), material.ProductionCenterName);
            row(Text("Material Library"), material.MaterialName);
            row(Text("Color"), color.isEmpty() ? Text("None") : color);
        }
        if (workflow)
            for (const auto& design : workflow->Take())
                for (const auto& [number, tooth] : design->teeth) {
                    // The tens digit picks the chart: 21 gives 2 and the upper jaw, 36 gives 3 and
                    // the lower one.
                    m_charts[number / 10 > 2]->setObjectInfo(ToothText(number),
                                                             LookOfKind(tooth, workflow->GetElementName()), nullptr);
                    teeth = true;
                }
    }
    m_rows->setVisible(shown);
    for (TTeethView* const chart : m_charts) {
        chart->updateItems();
        // Both charts appear as soon as one tooth is found, even if a jaw has none. The first view
        // is the one that AddCharts put the chart into.
        chart->views().first()->setVisible(teeth);
    }
}
