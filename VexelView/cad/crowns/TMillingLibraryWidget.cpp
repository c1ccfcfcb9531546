/*
 * Two widgets work on the same stored pre-sets. The library dialog keeps one database in memory as
 * long as it is open; Add, Save and Delete change it and end in Store, which writes it and
 * rebuilds the list, and selecting a row fills the controls through Show. The chooser holds no
 * database: it reads the pre-sets anew each time it lists, takes or saves one, so it sees what the
 * library dialog has written. It gets and hands over values through the two functions it was
 * given.
 */
#include "VexelView/cad/crowns/TMillingLibraryWidget.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QToolButton>
#include <cmath>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelView/cad/crowns/TSaveMilledBottomParametersWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/KeepSize.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

TMillingLibraryWidget::TMillingLibraryWidget(QWidget* parent)
    : QDialog(parent),
      m_preSets(xDocument::GetInstance()->GetRoot()),
      m_materials(Named(new QComboBox, "cmbProductionCenterLibrary")),
      m_list(Named(new QListWidget, "lstLibraries")),
      m_material(Named(new QLineEdit, "leMaterial")),
      m_laboratory(Named(new QLineEdit, "leLaboratory")) {
    setObjectName("MillingLibraryWidget");
    setWindowTitle(tr("Pre-Set Library"));
    // These are set on a tooth.
    for (params::Element* const one : std::initializer_list<params::Element*>{
             &m_params.DirectionCollapsible, &m_params.NoCementGapCurve, &m_params.ResetNoCementGapCurve,
             &m_params.CustomGapArea, &m_params.CreateBottom, &m_params.CreateAllBottoms})
        one->Visible = false;

    auto* const columns = new QHBoxLayout(this);
    auto* const left = new QVBoxLayout;
    auto* const buttons = new QHBoxLayout;
    columns->addLayout(left, 1);
    left->addLayout(buttons);
    left->addWidget(m_list);
    const auto button = [&](const char* name, const QString& text, const std::function<void()>& act) {
        auto* const made = Named(new QPushButton(text), name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, act);
        buttons->addWidget(made);
        return made;
    };
    button("btnAdd", tr("Add"), [this] {
        MillingPreSet one;
        one.MaterialName = tr("Material");
        one.AdditionalName = tr("Laboratory");
        Add(one, false);
    });
    // These need a selected pre-set, and Show disables them when there is none. Clone depends on
    // that, as it dereferences the selection without a check.
    m_forOne = {button("btnSave", tr("Save"), [this] { Save(); }),
                button("btnClone", tr("Clone"), [this] { Add(*m_preSets.Find(*Selected()), true); }),
                button("btnDelete", tr("Delete"), [this] { Delete(); })};

    auto* const right = new QVBoxLayout;
    columns->addLayout(right, 1);
    auto* const names = new QFormLayout;
    right->addLayout(names);
    names->addRow(tr("Material Library"), m_materials);
    Succeeded(m_centers.LoadDatabase(), tr("Error"), this);
    AddMaterials(*m_materials, m_centers);
    // QComboBox emits activated only when the user picks a row, so the selection made in Show
    // doesn't replace a pre-set's values by the material's defaults. Picking no material keeps the
    // values and changes just the limits.
    connect(m_materials, QOverload<int>::of(&QComboBox::activated), this, [this] {
        TMilledBottomParams values = m_params.Get();
        const TProductionCenterMaterial chosen = Material();
        if (chosen.IsChosen()) chosen.SetDefaults(values);
        // The limits of the new material have to be in place before the values are shown under
        // them.
        m_params.Limit(chosen);
        m_params.Show(values);
    });
    names->addRow(tr("Material Variation"), m_material);
    names->addRow(tr("Laboratory"), m_laboratory);
    auto* const scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll->setWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    right->addWidget(scroll, 1);
    auto* const close = Named(new QPushButton(tr("Close")), "closeButton");
    close->setAutoDefault(false);  // Return ends the typing of a number
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    right->addWidget(close, 0, Qt::AlignRight);
    m_forOne.insert(m_forOne.end(), {m_materials, m_material, m_laboratory, m_controls});

    connect(m_list, &QListWidget::currentRowChanged, this, [this] { Show(); });
    m_preSets.Load();
    // Selects the first pre-set. The signal above is already connected, and the list of materials
    // is filled, which Show needs.
    Load({});
    KeepSize(*this, objectName(), {700, 620});
}

TMillingLibraryWidget::~TMillingLibraryWidget() {
    // The controls read m_params, and members are destroyed before QDialog deletes its child
    // widgets. So they have to go here, while m_params still exists.
    delete m_controls;
}

std::optional<TMillingLibraryWidget::Id> TMillingLibraryWidget::Selected() const {
    const QListWidgetItem* const item = m_list->currentItem();
    return item ? std::optional<Id>(item->data(Qt::UserRole).toULongLong()) : std::nullopt;
}

void TMillingLibraryWidget::Load(std::optional<Id> selected) {
    m_list->clear();
    for (const Id id : m_preSets.GetIds()) {
        auto* const item = new QListWidgetItem(m_preSets.Find(id)->GetDescription(), m_list);
        item->setData(Qt::UserRole, id);
        // With an id given, just that row becomes current. Without one, value_or makes the
        // comparison true for each row, and the check for a current item stops after the first.
        // With the ids 4, 7 and 9, Load(7) selects 7 and Load({}) selects 4.
        if (id == selected.value_or(id) && (selected || !m_list->currentItem())) m_list->setCurrentItem(item);
    }
    // An empty list that was empty before emits no change of row, so the controls are filled and
    // disabled from here.
    Show();
}

void TMillingLibraryWidget::Show() {
    const auto id = Selected();
    const MillingPreSet shown = id ? *m_preSets.Find(*id) : MillingPreSet();
    // This comes first because Material() reads the row chosen here, and the limits have to fit it
    // before the values are shown.
    SelectMaterial(*m_materials, shown);
    m_params.Limit(Material());
    m_params.Show(shown);
    m_material->setText(shown.MaterialName);
    m_laboratory->setText(shown.AdditionalName);
    for (QWidget* const one : m_forOne) one->setEnabled(id.has_value());
}

TProductionCenterMaterial TMillingLibraryWidget::Material() const {
    // The point holds the centre's number in x and the material's in y, as AddMaterials stored
    // them.
    const QPoint place = m_materials->currentData().toPoint();
    const auto* const known = m_centers.GetProductionCenterMaterial(place.x(), place.y());
    return known ? *known : TProductionCenterMaterial();
}

void TMillingLibraryWidget::Add(const MillingPreSet& preSet, bool isMaterialFixed) {
    TSaveMilledBottomParametersWidget dialog(m_preSets, preSet, isMaterialFixed, this);
    // An accepted dialog has already put the pre-set into m_preSets, so what remains is to write
    // it and to select it. Its id is found by its name.
    if (dialog.exec() == Accepted) Store(m_preSets.GetId(dialog.GetPreSet().GetName()));
}

void TMillingLibraryWidget::Save() {
    const auto id = Selected();
    if (!id) return;
    // Starts from the stored pre-set, so that whatever the controls don't cover stays as it was.
    // The names are checked before Update is tried, and after a message the form keeps what was
    // typed, as nothing is reloaded.
    MillingPreSet now = *m_preSets.Find(*id);
    static_cast<TMilledBottomParams&>(now) = m_params.Get();
    now.MaterialName = m_material->text();
    now.AdditionalName = m_laboratory->text();
    now.ProductionCenterId = Material().ProductionCenterId;
    now.MaterialId = Material().MaterialId;
    if (now.MaterialName.isEmpty())
        xError::ShowError(tr("Invalid material name!"), tr("Error"));
    else if (now.AdditionalName.isEmpty())
        xError::ShowError(tr("Invalid laboratory name!"), tr("Error"));
    else if (!m_preSets.Update(*id, now))
        xError::ShowError(tr("Pre-Set already exists in the database!"), tr("Error"));
    else
        Store(m_preSets.GetId(now.GetName()));
}

void TMillingLibraryWidget::Delete() {
    if (const auto id = Selected()) m_preSets.Remove(*id);
    // With no id to select, the list goes to its first pre-set.
    Store({});
}

void TMillingLibraryWidget::Store(std::optional<Id> selected) {
    // The list is rebuilt from memory even when writing failed, so the change stays visible while
    // the dialog is open.
    if (!m_preSets.Save()) xError::ShowError(tr("The pre-sets can't be saved."), tr("Error"));
    Load(selected);
}

MillingPreSetChooser::MillingPreSetChooser(const TProductionCenterMaterial& material,
                                           std::function<TMilledBottomParams()> present,
                                           std::function<void(const TMilledBottomParams&)> chosen)
    : m_material(material),
      m_present(std::move(present)),
      m_chosen(std::move(chosen)),
      m_names(Named(new QComboBox, "cmbPreSets")) {
    // `present` is called from Load before this constructor ends, so the caller's values have to
    // be readable by then.
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_names, 1);
    m_names->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    connect(page::IconButton(row, "btnSavePreSet", "TB_60", tr("Save To Library"), false), &QToolButton::clicked, this,
            &MillingPreSetChooser::Save);
    connect(page::Button(row, "btnPreSetLibrary", tr("Pre-Set Library")), &QToolButton::clicked, this, [this] {
        TMillingLibraryWidget(window()).exec();
        Load();
    });
    // The pre-set belongs to the database in this function and is gone when it returns, so the
    // receiver has to copy what it wants to keep.
    connect(m_names, QOverload<int>::of(&QComboBox::activated), this, [this](int place) {
        xMillingParametersDatabase known(xDocument::GetInstance()->GetRoot());
        known.Load();
        if (const auto* const taken = known.Find(m_names->itemData(place).toULongLong())) m_chosen(*taken);
    });
    Load();
}

void MillingPreSetChooser::Save() {
    xMillingParametersDatabase known(xDocument::GetInstance()->GetRoot());
    known.Load();
    MillingPreSet one;
    static_cast<TMilledBottomParams&>(one) = m_present();
    one.MaterialName = m_material.IsChosen() ? m_material.MaterialName : tr("Material");
    one.AdditionalName = tr("Laboratory");
    one.ProductionCenterId = m_material.ProductionCenterId;
    one.MaterialId = m_material.MaterialId;
    // Once a material is chosen, the present values belong to it and the dialog doesn't let the
    // user change it. The dialog adds the pre-set to `known`, which is written here.
    TSaveMilledBottomParametersWidget dialog(known, one, m_material.IsChosen(), window());
    if (dialog.exec() != QDialog::Accepted) return;
    if (!known.Save()) xError::ShowError(tr("The pre-sets can't be saved."), tr("Error"));
    Load();
    // Load selects the first pre-set with equal values, which can be an older one, so the new one
    // is selected by its id.
    m_names->setCurrentIndex(m_names->findData(known.GetId(dialog.GetPreSet().GetName())));
}

/// What was read from files or typed differs by rounding.
static bool AreSame(const MillingPreSet& preSet, const TMilledBottomParams& values) {
    MillingPreSet other;
    static_cast<TMilledBottomParams&>(other) = values;
    // FillIters is compared by itself, because the loop looks only at members of type bool and
    // float. Members of other types are passed over there.
    bool same = preSet.FillIters == other.FillIters;
    MillingPreSet::Fields([&](const char*, auto member) {
        using Value = std::decay_t<decltype(preSet.*member)>;
        if constexpr (std::is_same_v<Value, bool>) same &= preSet.*member == other.*member;
        // 0.05 and 0.0504 count as the same, 0.05 and 0.06 don't.
        if constexpr (std::is_same_v<Value, float>) same &= std::abs(preSet.*member - other.*member) < 1e-3f;
    });
    return same;
}

void MillingPreSetChooser::Load() {
    xMillingParametersDatabase known(xDocument::GetInstance()->GetRoot());
    known.Load();
    m_names->clear();
    // The first row added to an empty QComboBox becomes current, so index 0 means below that no
    // match has been found yet.
    m_names->addItem(tr("None"));
    for (const auto id : known.GetIds()) {
        const MillingPreSet& one = *known.Find(id);
        const bool isOfMaterial =
            one.ProductionCenterId == m_material.ProductionCenterId && one.MaterialId == m_material.MaterialId;
        // Pre-sets without a material are listed for each material, the others only for their own.
        // For centre 2 and material 5, a pre-set of 2 and 6 is left out.
        if (one.MaterialId >= 0 && !isOfMaterial) continue;
        m_names->addItem(one.GetDescription(), id);
        // The row just added is the last one. Once it is current the index is no longer 0, so the
        // first match stays. Setting it from code emits no activated, so m_chosen isn't called.
        if (m_names->currentIndex() == 0 && AreSame(one, m_present())) m_names->setCurrentIndex(m_names->count() - 1);
    }
}
