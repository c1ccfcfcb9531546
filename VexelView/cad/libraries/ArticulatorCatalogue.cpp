#include "VexelView/cad/libraries/ArticulatorCatalogue.h"

#include <QComboBox>
#include <QVBoxLayout>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"

namespace {

class ArticulatorCatalogue : public Catalogue {
public:
    explicit ArticulatorCatalogue(const xArticulatorLibrary* present = nullptr) : m_present(present) {}
    const xArticulatorLibrary& Get(std::size_t entry) const { return m_articulators[entry]; }

    Texts GetTexts() const override {
        return {.title = QObject::tr("Articulator Setup"),
                .columns = {QObject::tr("Choose Articulator")},
                .empty = QObject::tr("Library is empty."),
                .add = {}};
    }
    Result<std::vector<QStringList>> Read(Job&) override {
        m_articulators = xArticulatorLibrary::Find();
        std::vector<QStringList> entries;
        for (xArticulatorLibrary& one : m_articulators) {
            if (m_present && m_present->name == one.name) one = *m_present;
            entries.push_back({one.name});
        }
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        xArticulatorLibrary& articulator = m_articulators[entry];
        return articulator.LoadMeshes().map([&] {
            std::vector<Body> bodies;
            for (const xArticulatorLibrary::Part& part : articulator.parts)
                if (part.mesh && articulator.IsShown(part))
                    bodies.push_back(
                        {std::shared_ptr<xPolyData>(teeth::PlacedTooth(part.mesh.get(), articulator.GetPose(part))),
                         ColorOfArticulator(part)});
            return bodies;
        });
    }
    QWidget* MakeControls(std::size_t entry, const std::function<void()>& changed) override {
        auto* const panel = new QWidget;
        auto* const column = new QVBoxLayout(panel);
        page::Section(column, "lblParameters", QObject::tr("Articulator Parameters"));
        QString section;
        for (xArticulatorLibrary::Setting& setting : m_articulators[entry].settings) {
            const QString label = QObject::tr(setting.label);
            if (section != setting.section && label != QObject::tr(setting.section))
                page::Section(column, "lblSection", QObject::tr(setting.section));
            section = setting.section;
            if (setting.inserts.isEmpty())
                AddNumber(*column, setting, label, changed);
            else
                AddInserts(*column, setting, label, changed);
        }
        column->addStretch();
        return panel;
    }

private:
    static void AddNumber(QVBoxLayout& column, xArticulatorLibrary::Setting& setting, const QString& label,
                          const std::function<void()>& changed) {
        auto* const slider = Named(new TDoubleSpinboxSlider, "sldParameter");
        slider->setLabel(label);
        slider->setUnit(setting.unit);
        slider->setDoubleRowLayout(true);
        slider->setRange(setting.least, setting.most);
        slider->setSingleStep(0.01);
        slider->setValue(setting.value);
        column.addWidget(slider);
        QObject::connect(slider, &TDoubleSpinboxSlider::valueChanged, slider, [&setting, changed](double value) {
            setting.value = static_cast<float>(value);
            changed();
        });
    }
    static void AddInserts(QVBoxLayout& column, xArticulatorLibrary::Setting& setting, const QString& label,
                           const std::function<void()>& changed) {
        page::Text(&column, "lblInsert", label);
        auto* const list = Named(new QComboBox, "cmbInsert");
        list->addItems(setting.inserts);
        list->setCurrentIndex(setting.inserts.indexOf(setting.insert));
        column.addWidget(list);
        QObject::connect(list, &QComboBox::currentTextChanged, list, [&setting, changed](const QString& insert) {
            setting.insert = insert;
            changed();
        });
    }
    const xArticulatorLibrary* const m_present;
    std::vector<xArticulatorLibrary> m_articulators;
};

class MovementMarkerCatalogue : public Catalogue {
public:
    static QString NameOf(const xMovementMarkerLibrary& marker) {
        return (marker.system < 0 ? "(MM) " : "(S) ") + marker.name;
    }
    const xMovementMarkerLibrary& Get(std::size_t entry) const { return m_markers[entry]; }

    Texts GetTexts() const override {
        return {.title = QObject::tr("Select Movement Marker/System"),
                .columns = {QObject::tr("Movement Marker/System")},
                .empty = QObject::tr("Library is empty."),
                .add = {}};
    }
    Result<std::vector<QStringList>> Read(Job&) override {
        const QString only = ReadIntegerSetting("Custom", "PartnerMovementMarker", 0) ? "velmar" : "";
        m_markers = xMovementMarkerLibrary::Find(xMovementMarkerLibrary::Folders(), only);
        std::vector<QStringList> entries;
        for (const auto& marker : m_markers) entries.push_back({NameOf(marker)});
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        const xMovementMarkerLibrary& marker = m_markers[entry];
        if (!marker.meshDecoration || !marker.meshDecoration->HasPointsPolys()) return std::vector<Body>();
        return std::vector<Body>{
            {std::shared_ptr<xPolyData>(teeth::PlacedTooth(marker.meshDecoration.get(), marker.initialTransform)),
             xColor::Palette(TCADObjectType{142})}};
    }

private:
    std::vector<xMovementMarkerLibrary> m_markers;
};

}  // namespace

xColor ColorOfArticulator(const xArticulatorLibrary::Part& part) {
    const QString insert = xArticulatorLibrary::InsertOf(part).toLower();
    for (const char* const name : {"black", "blue", "green", "red", "white", "yellow"})
        if (insert == name) return {name, 1};
    if (part.type.contains("Insert")) return {0.85f, 0.7f, 0.3f};
    if (part.type.startsWith("Upper")) return {0.75f, 0.78f, 0.82f};
    if (part.type.startsWith("Lower")) return {0.5f, 0.56f, 0.64f};
    return xColor::Palette(TCADObjectType{196});
}

void ShowArticulators(QWidget* parent) {
    ArticulatorCatalogue articulators;
    TCatalogueWidget(articulators, parent).Choose();
}

std::shared_ptr<xArticulatorLibrary> ChooseArticulator(const xArticulatorLibrary* present, QWidget* parent) {
    ArticulatorCatalogue articulators(present);
    const auto chosen =
        TCatalogueWidget(articulators, parent).Choose(present ? QStringList(present->name) : QStringList());
    return chosen ? std::make_shared<xArticulatorLibrary>(articulators.Get(*chosen)) : nullptr;
}

void ShowMovementMarkers(QWidget* parent) {
    MovementMarkerCatalogue markers;
    TCatalogueWidget(markers, parent).Choose();
}

std::shared_ptr<xMovementMarkerLibrary> ChooseMovementMarker(const xMovementMarkerLibrary* present, QWidget* parent) {
    MovementMarkerCatalogue markers;
    const auto chosen = TCatalogueWidget(markers, parent)
                            .Choose(present ? QStringList(MovementMarkerCatalogue::NameOf(*present)) : QStringList());
    return chosen ? std::make_shared<xMovementMarkerLibrary>(markers.Get(*chosen)) : nullptr;
}
