/*
 * Provides two catalogues, one of articulators with adjustable parameters and one of movement
 * markers, and the functions that show them for browsing or for a choice. For articulators, Read
 * loads the library and fills in the present articulator or the recorded joint angles. The
 * controls then write straight into the loaded settings, and GetBodies poses the parts from that
 * same articulator. What the choosing functions return is a copy, since the catalogue ends with
 * the call.
 */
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
#include "foundation/widgets/TSwitcher.h"

namespace {

class ArticulatorCatalogue : public Catalogue {
public:
    // Both may be null, as when the library is merely browsed: nothing is filled in then and no
    // switch for recorded movements appears.
    explicit ArticulatorCatalogue(const xArticulatorLibrary* present = nullptr, RecordedJoints* recorded = nullptr)
        : m_present(present), m_recorded(recorded) {}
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
            // The articulator in use comes with the settings it already has, so recorded angles
            // don't overwrite them. The others take the recorded angles if these are in use.
            if (m_present && m_present->name == one.name)
                one = *m_present;
            else
                for (xArticulatorLibrary::Setting& setting : one.settings)
                    if (const auto angle = Recorded(setting); angle && m_recorded->isUsed)
                        m_own[&setting] = std::exchange(setting.value, *angle);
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
        // The sliders remembered so far belong to an earlier panel and must not be driven by the
        // new one's switch.
        m_sliders.clear();
        page::Section(column, "lblParameters", QObject::tr("Articulator Parameters"));
        QString section;
        for (xArticulatorLibrary::Setting& setting : m_articulators[entry].settings) {
            const QString label = QObject::tr(setting.label);
            // A heading appears when the section changes, unless the setting's own label says the
            // same. The section is noted even then, so later settings of that section get no
            // heading either.
            if (section != setting.section && label != QObject::tr(setting.section))
                page::Section(column, "lblSection", QObject::tr(setting.section));
            section = setting.section;
            if (setting.inserts.isEmpty())
                AddNumber(*column, setting, label, changed);
            else
                AddInserts(*column, setting, label, changed);
        }
        // Has to follow the loop, as the switch takes over the sliders gathered there.
        if (m_recorded && m_recorded->isOffered) AddSwitch(*column);
        column->addStretch();
        return panel;
    }

private:
    std::optional<float> Recorded(const xArticulatorLibrary::Setting& setting) const {
        // Only settings given as numbers can take a recorded angle, not those chosen from inserts.
        if (!m_recorded || !setting.inserts.isEmpty()) return {};
        const auto angle = m_recorded->angles.find(setting.movement);
        if (angle == m_recorded->angles.end()) return {};
        // Kept within the range of the articulator: 70 recorded for a setting from 0 to 60 is used
        // as 60.
        return std::clamp(angle->second, setting.least, setting.most);
    }
    /// Between the recorded angles and those that the articulator has.
    void AddSwitch(QVBoxLayout& column) {
        page::Section(&column, "lblMovements", QObject::tr("Jaw Movements (Rotation Axis, Bennett/Condylar Angles)"));
        auto* const uses = Named(new TSwitcher(TSwitcher::TextSwitch, nullptr), "swUseMovements");
        uses->setText(QObject::tr("Use Jaw Movements for Articulator Placement"));
        uses->setChecked(m_recorded->isUsed);
        column.addWidget(uses);
        // The callback takes the sliders along and leaves the member empty. Switching sets each
        // slider to one of its two fixed values, so an angle adjusted by hand is replaced. The
        // switch also writes to the caller's RecordedJoints at once.
        QObject::connect(uses, &QCheckBox::toggled, uses, [this, sliders = std::exchange(m_sliders, {})](bool on) {
            m_recorded->isUsed = on;
            for (const auto& [slider, recorded, own] : sliders) slider->setValue(on ? recorded : own);
        });
    }
    void AddNumber(QVBoxLayout& column, xArticulatorLibrary::Setting& setting, const QString& label,
                   const std::function<void()>& changed) {
        auto* const slider = Named(new TDoubleSpinboxSlider, "sldParameter");
        slider->setLabel(label);
        slider->setUnit(setting.unit);
        slider->setDoubleRowLayout(true);
        slider->setRange(setting.least, setting.most);
        slider->setSingleStep(0.01);
        slider->setValue(setting.value);
        column.addWidget(slider);
        if (const auto angle = Recorded(setting)) {
            // If Read replaced the value, the articulator's own one is in m_own; otherwise the
            // setting still holds it.
            const auto own = m_own.find(&setting);
            m_sliders.push_back({slider, *angle, own == m_own.end() ? setting.value : own->second});
        }
        // Connected after the value was set, so that filling the slider doesn't count as a change.
        // The setting is captured by reference and has to stay in place for as long as the slider
        // lives.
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
        // An insert that isn't in the list gives index -1, which leaves the box without a
        // selection.
        list->setCurrentIndex(setting.inserts.indexOf(setting.insert));
        column.addWidget(list);
        QObject::connect(list, &QComboBox::currentTextChanged, list, [&setting, changed](const QString& insert) {
            setting.insert = insert;
            changed();
        });
    }
    // A slider with the two values that the switch moves it between.
    struct Angle {
        TDoubleSpinboxSlider* slider;
        float recorded, own;
    };
    const xArticulatorLibrary* const m_present;
    RecordedJoints* const m_recorded;
    std::vector<Angle> m_sliders;                                ///< of the panel that is being made
    std::map<const xArticulatorLibrary::Setting*, float> m_own;  ///< what recorded angles stand in for
    std::vector<xArticulatorLibrary> m_articulators;
};

class MovementMarkerCatalogue : public Catalogue {
public:
    // Also used to preselect the present marker, so the table and the choice have to get their
    // text from here. A negative system gives the prefix "(MM) ", zero and above "(S) ".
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
        // The setting is off by default; any value but 0 passes a fixed name on to the search.
        const QString only = ReadIntegerSetting("Custom", "PartnerMovementMarker", 0) ? "velmar" : "";
        m_markers = xMovementMarkerLibrary::Find(xMovementMarkerLibrary::Folders(), only);
        std::vector<QStringList> entries;
        for (const auto& marker : m_markers) entries.push_back({NameOf(marker)});
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        const xMovementMarkerLibrary& marker = m_markers[entry];
        // A marker without a usable mesh gives an empty preview and not an error, so it can still
        // be chosen.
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
    // An insert named exactly like one of these colours decides first, whatever its case: "Red" is
    // shown red, "Dark Red" goes on to the rules by type.
    const QString insert = xArticulatorLibrary::InsertOf(part).toLower();
    for (const char* const name : {"black", "blue", "green", "red", "white", "yellow"})
        if (insert == name) return {name, 1};
    // Has to come before the tests for the jaw, or a type such as "UpperInsert" would get the
    // colour of the upper parts.
    if (part.type.contains("Insert")) return {0.85f, 0.7f, 0.3f};
    if (part.type.startsWith("Upper")) return {0.75f, 0.78f, 0.82f};
    if (part.type.startsWith("Lower")) return {0.5f, 0.56f, 0.64f};
    return xColor::Palette(TCADObjectType{196});
}

void ShowArticulators(QWidget* parent) {
    ArticulatorCatalogue articulators;
    // The choice is dropped, as this only shows the library.
    TCatalogueWidget(articulators, parent).Choose();
}

std::shared_ptr<xArticulatorLibrary> ChooseArticulator(const xArticulatorLibrary* present, RecordedJoints& recorded,
                                                       QWidget* parent) {
    ArticulatorCatalogue articulators(present, &recorded);
    const auto chosen =
        TCatalogueWidget(articulators, parent).Choose(present ? QStringList(present->name) : QStringList());
    // The copy carries the settings as they were left in the controls. Cancelling gives null, and
    // the present articulator is not touched.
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
