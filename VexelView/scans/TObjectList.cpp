/*
 * Sorts the objects of the plan into categories and shows them as rows, one frame for each
 * category. collectData is the only source: onUpdate compares its result with what the rows were
 * built from, rebuilds them all if names, parts or objects differ, and then refreshes the state of
 * eyes and rows in either case. ToggleAll collects again by itself and doesn't depend on the rows.
 * Rows hold plain pointers to their objects, so onCustomEvent has to remove a row before its
 * object is destroyed.
 */
#include "VexelView/scans/TObjectList.h"

#include <QBoxLayout>
#include <QToolButton>

#include "VexelView/items/TImplant.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/scans/TObjectListWidgetItem.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Icons.h"

// Lists the texts of an implant's parts for its row. The implant itself comes first even if its
// text is empty; the others appear only when they have a name.
static QVector<ObjectSubitemModel> Parts(const TImplant& implant) {
    const auto text = [](const std::string& a, const char* between = "", const std::string& b = {}) {
        // The separator is used only between two texts that aren't empty: "A" and "B" give "A :
        // B", but "A" alone stays "A".
        return QString::fromStdString(a.empty() || b.empty() ? a + b : a + between + b);
    };
    const TImplantInfo& info = implant.GetImplantInfo();
    QVector<ObjectSubitemModel> parts{{text(info.modelName, " : ", info.entryName), _IMPLANT_OBJECT}};
    const auto add = [&](const QString& preface, const QString& name, TObjectType part) {
        if (!name.isEmpty()) parts.append({preface + name, part});
    };
    const TAbutmentInfo abutment = implant.GetAbutmentInfo();
    if (!abutment.IsEmpty())
        add(TObjectList::tr("Abutment: "), text(abutment.modelName, ", ", abutment.name), _ABUTMENT_OBJECT);
    if (!implant.getSleeveName().isEmpty())
        add(TObjectList::tr("Sleeve: "), text(implant.SleeveInfo().manufacturer, " ", implant.SleeveInfo().name),
            _SLEEVE_OBJECT);
    for (const auto& [part, preface] : {std::pair(_PRIMARY_SCAN_ABUTMENT_OBJECT, TObjectList::tr("Scan abutment: ")),
                                        {_SECONDARY_ABUTMENT_OBJECT, TObjectList::tr("Secondary abutment: ")},
                                        {_SECONDARY_SCAN_ABUTMENT_OBJECT, TObjectList::tr("Secondary scan abutment: ")},
                                        {_IMPLANT_ANALOG_OBJECT, TObjectList::tr("Implant analog: ")}})
        add(preface, text(implant.GetPartInfo(part).name), part);
    return parts;
}

// Goes through the plan once and puts an object into one category at most; what fits none is left
// out. Deleted objects remain in the collection and are skipped here. Except for the implants, the
// order is that of the collection.
TObjectList::Models TObjectList::collectData(const TObject3DCollection& plan) {
    Models models;
    for (TObject3D* const object : plan.AllItems()) {
        if (object->IsDeleted()) continue;
        const TObjectType type = object->GetType();
        // Teeth and reference planes may have this subtype too, but they have categories of their
        // own and must not be listed as objects.
        const bool mesh =
            object->GetSubType() == _STL_OBJECT && type != _TOOTH_OBJECT && type != _REFERENCE_PLANE_OBJECT;
        const auto add = [&](Category category, const QString& name) {
            // One empty subitem stands for the object itself, so that its row still gets a set of
            // buttons.
            models[category].append({name, object, {ObjectSubitemModel()}});
        };
        if (mesh) {
            add(Objects, object->GetDisplayText());
        } else if (type == _IMPLANT_OBJECT) {
            models[Implants].append({object->GetName(), object, Parts(static_cast<const TImplant&>(*object))});
        } else if (type == _PIN_OBJECT) {
            add(Pins, object->GetName());
        } else if (type == _NERVE_OBJECT) {
            add(Nerves, object->GetDisplayText());
        } else if (type == _TOOTH_OBJECT) {
            add(Teeth, object->GetName());
        } else if (type == _REFERENCE_PLANE_OBJECT) {
            add(ReferencePlanes, object->GetName());
        }
    }
    // Around the mouth; implants without a tooth's name come last.
    const QStringList teeth = TTeethUtil::getMaxillaTeethNames() + TTeethUtil::getMandibleTeethNames();
    const auto place = [&](const ObjectModel& model) {
        const int index = teeth.indexOf(model.name);
        // A name that isn't found would have index -1 and come first; the size of the list puts it
        // behind all known names. The stable sort keeps such implants in their order in the plan.
        return index < 0 ? teeth.size() : index;
    };
    std::stable_sort(models[Implants].begin(), models[Implants].end(),
                     [&](const ObjectModel& a, const ObjectModel& b) { return place(a) < place(b); });
    return models;
}

TObjectList::TObjectList(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("ObjectList");
    QVBoxLayout* const column = page::Column(this, tr("Objects List"));
    // The order must be that of Category, because the index of a frame is cast to a category for
    // its eye and also selects the models in onUpdate.
    const std::pair<const char*, QString> titles[] = {
        {"frame_3", tr("Implants")}, {"frame_4", tr("Pins")},  {"frame_5", tr("Objects")},
        {"frame_7", tr("Nerves")},   {"frame_6", tr("Teeth")}, {"frame_13", tr("Reference Planes")}};
    for (std::size_t i = 0; i < m_frames.size(); ++i) {
        auto* const frame = m_frames[i] = new QWidget;
        frame->setObjectName(titles[i].first);
        auto* const rows = new QVBoxLayout(frame);
        rows->setContentsMargins(0, 0, 0, 8);
        rows->setSpacing(6);
        auto* const head = new QHBoxLayout;
        rows->addLayout(head);
        page::Section(head, "title", titles[i].second);
        head->setStretch(0, 1);
        m_eyes[i] = page::IconButton(head, "groupButton", "eye", tr("Show or hide all"), true);
        // The signal clicked comes only from the user and carries the new state, so setChecked in
        // onUpdate changes no object.
        connect(m_eyes[i], &QToolButton::clicked, this, [this, i](bool on) { ToggleAll(Category(i), on); });
        column->addWidget(frame);
    }
    column->addStretch();
}

void TObjectList::onUpdate() {
    const Models models = collectData(*m_form.Item3DCollection);
    // A flat list of objects with their texts, to tell whether the rows still fit. A changed
    // abutment name alters a text and leads to new rows; visibility isn't part of it, so hiding an
    // object only refreshes them.
    std::vector<std::pair<TObject3D*, QStringList>> shown;
    for (const QVector<ObjectModel>& category : models) {
        for (const ObjectModel& model : category) {
            QStringList texts{model.name};
            for (const ObjectSubitemModel& part : model.subitems) texts << part.text;
            shown.emplace_back(model.object, texts);
        }
    }
    if (shown != m_shown) {
        for (TObjectListWidgetItem* const row : m_rows) {
            row->hide();  // its button may be what led here
            // Deleting at once could destroy a button whose signal is still being handled. m_rows
            // forgets the old rows right away, so the refresh below doesn't reach them.
            row->deleteLater();
        }
        m_rows.clear();
        for (std::size_t i = 0; i < models.size(); ++i) {
            for (const ObjectModel& model : models[i]) {
                m_rows.push_back(new TObjectListWidgetItem(m_form, model));
                m_frames[i]->layout()->addWidget(m_rows.back());
            }
        }
        m_shown = std::move(shown);
    }
    for (std::size_t i = 0; i < models.size(); ++i) {
        m_frames[i]->setVisible(!models[i].isEmpty());
        // The eye is open as soon as one object is visible. With 1 of 3 visible a click therefore
        // hides that one, and the next click shows all 3.
        const bool any = std::any_of(models[i].begin(), models[i].end(),
                                     [](const ObjectModel& model) { return model.object->IsVisible(); });
        m_eyes[i]->setChecked(any);
        m_eyes[i]->setIcon(ThemedIcon(any ? "eye" : "eye-off"));
    }
    for (TObjectListWidgetItem* const row : m_rows) row->refreshState();
}

void TObjectList::ToggleAll(Category category, bool visible) {
    QList<TObject3D*> objects;
    const Models models = collectData(*m_form.Item3DCollection);
    for (const ObjectModel& model : models[category]) objects << model.object;
    // Created before the first change and kept until the function returns, so that one step spans
    // the whole category.
    const PlanStep step(m_form, objects, tr("Show or hide"));
    for (TObject3D* const object : objects) object->SetVisible(visible);
    m_form.SetIsSceneChanged();
}

/// An object is about to go.
void TObjectList::onCustomEvent(std::any event) {
    // Given a pointer, any_cast returns null for another type of event instead of throwing.
    const auto* const item = std::any_cast<TObject3D*>(&event);
    if (!item) return;
    const auto row = std::find_if(m_rows.begin(), m_rows.end(),
                                  [&](const TObjectListWidgetItem* each) { return each->Object() == *item; });
    if (row == m_rows.end()) return;
    // Deleted now and not later, because the row would be left with a pointer to an object that no
    // longer exists.
    delete *row;
    m_rows.erase(row);
    // The old list still contains the address of the object. A new object with the same address
    // and texts could be taken for it and would get no row.
    m_shown.clear();
}
