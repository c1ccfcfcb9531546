/*
 * Turns the element lists of parameter objects into widgets and places them in a panel's layout.
 * CreateGUIFromParams parses each object and has MakeControls build, sort and split its controls,
 * with neighbours of the same order joined into rows. The results go into collapsible sections or
 * straight down the panel, and what isn't pinned scrolls as soon as something is. The caller's
 * list owns the outermost widgets, and Qt parents own what lies inside them.
 */
#include "VexelCAD/gui/params/PanelGenerator.h"

#include <QLabel>
#include <QMetaType>
#include <QScrollArea>
#include <QVBoxLayout>
#include <algorithm>
#include <map>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/gui/params/TToolButton.h"
#include "VexelCAD/gui/params/TToolCollapsible.h"
#include "VexelCAD/gui/params/TToolCombobox.h"
#include "VexelCAD/gui/params/TToolLabels.h"
#include "VexelCAD/gui/params/TToolList.h"
#include "VexelCAD/gui/params/TToolSpinBox.h"
#include "VexelCAD/gui/params/TToolSwitcher.h"
#include "VexelCAD/gui/params/xParamsParsing.h"
#include "foundation/widgets/panels/TExclusiveCollapsibleContainerWidget.h"

namespace xPanelGenerator {
namespace {

constexpr const char* kStretch = "Stretch";
const QString kAppend = "Append";

// A control with its place, read once when it is made. An empty Widget means that the element has
// no control here.
struct Control {
    std::unique_ptr<QWidget> Widget;
    int Order;
    bool Fixed;
};

// T must be a widget that also answers GetOrder and GetFixedLayout. Both are asked before the
// pointer is moved into the result, as it is null afterwards.
template <class T, class... Args>
Control Make(Args&&... args) {
    auto widget = std::make_unique<T>(std::forward<Args>(args)...);
    const int order = widget->GetOrder();
    const bool fixed = widget->GetFixedLayout();
    return {std::move(widget), order, fixed};
}

// Gives an empty Control for parameters of other value types and for view widgets. MakeControls
// leaves those out.
Control MakeControl(QObject* params, QWidget* parent, const TToolGuiInfo::Element& e) {
    switch (e.Kind) {
        case TGUIItem::Parameter:
            switch (e.ValueType) {
                case QMetaType::Bool:
                    return Make<TToolSwitcher>(params, e.Methods, parent);
                case QMetaType::Int:
                    return Make<TToolSpinBox<int>>(params, e.Methods, parent);
                case QMetaType::Float:
                    return Make<TToolSpinBox<float>>(params, e.Methods, parent);
                case QMetaType::Double:
                    return Make<TToolSpinBox<double>>(params, e.Methods, parent);
                default:
                    return {};
            }
        case TGUIItem::Function:
            return Make<TToolButton>(params, e.Methods, parent);
        case TGUIItem::Label:
            return Make<TToolMultiLineLabel>(params, e.Methods, parent);
        case TGUIItem::Image:
            return Make<TToolImage>(params, e.Methods, parent);
        case TGUIItem::Combobox:
            return Make<TToolCombobox>(params, e.Methods, parent);
        case TGUIItem::List:
            return Make<TToolList>(params, e.Methods, parent);
        case TGUIItem::Line:
            return Make<TToolLine>(params, e.Methods, parent);
        case TGUIItem::Spacer:
            return Make<TToolSpacer>(params, e.Methods, parent);
        case TGUIItem::LineEdit:
            return Make<TToolLineEdit>(params, e.Methods, parent);
        case TGUIItem::ActiveTool:
            return Make<TNestedToolWidget>(params, e.Methods, parent);
        case TGUIItem::Collapsible: {
            // The first child describes the inside of the section, so there must be one. It is
            // built by the same path, with its orders counted for itself. A section doesn't scroll
            // on its own, so the scrolling controls simply follow the pinned ones.
            Controls inside = MakeControls(params, parent, e.Children.front());
            std::ranges::move(inside.Scrolling, std::back_inserter(inside.Pinned));
            return Make<TToolCollapsible>(params, e.Methods, std::move(inside.Pinned), parent);
        }
        case TGUIItem::ViewWidget:
            return {};
    }
    return {};
}

/// Puts neighbours with the same order into one row.
Widgets InRows(std::vector<Control> controls, const std::map<int, int>& shared, QWidget* parent) {
    Widgets result;
    QHBoxLayout* row = nullptr;
    int rowOrder = -1;
    for (Control& control : controls) {
        // Negative orders never share a row. The counts cover pinned and scrolling controls
        // together, so a control whose only partner is in the other part still gets a row, with
        // itself alone in it. Each order must have been counted, or at() throws.
        const bool beside = control.Order >= 0 && shared.at(control.Order) > 1;
        if (!beside) {
            row = nullptr;
            result.push_back(std::move(control.Widget));
            continue;
        }
        // The controls come sorted, so a new order means a new row: 2, 2, 3, 3 gives two frames
        // with two controls each.
        if (!row || control.Order != rowOrder) {
            auto frame = std::make_unique<QFrame>(parent);
            frame->setProperty("transparent", true);
            row = new QHBoxLayout(frame.get());
            row->setContentsMargins(0, 0, 0, 0);
            row->setSpacing(6);
            rowOrder = control.Order;
            result.push_back(std::move(frame));
        }
        // Read before the widget is released, as the pointer is null after that. From then on the
        // frame owns the control. Without the property the stretch is 0.
        const int stretch = control.Widget->property(kStretch).toInt();
        control.Widget->setProperty("beside", true);
        row->addWidget(control.Widget.release(), stretch);
    }
    return result;
}

std::unique_ptr<QWidget> Title(const QString& text, QWidget* parent, bool plain) {
    auto frame = std::make_unique<QFrame>(parent);
    frame->setProperty("transparent", true);
    auto* const layout = new QVBoxLayout(frame.get());
    layout->setContentsMargins(0, 0, 0, 10);
    auto* const label = new QLabel(text, frame.get());
    label->setWordWrap(true);
    // Only the properties that style sheets can pick up differ. A plain title has the same layout
    // and wrapping.
    if (!plain) {
        label->setProperty("mainFrameTitle", true);
        frame->setProperty("bottomBorder", true);
    }
    layout->addWidget(label);
    return frame;
}

}  // namespace

Controls MakeControls(QObject* params, QWidget* parent, const TToolGuiInfo& info) {
    std::vector<Control> controls;
    std::map<int, int> shared;
    for (const TToolGuiInfo::Element& element : info.mElements) {
        Control control = MakeControl(params, parent, element);
        if (!control.Widget) continue;
        control.Widget->setObjectName(element.Name);
        // The hundreds digit is the stretch and the last two digits are the place, while thousands
        // are dropped: 1310 gives stretch 3 and place 10.
        if (control.Order >= 100) {
            control.Widget->setProperty(kStretch, control.Order % 1000 / 100);
            control.Order %= 100;
        }
        // Counted after the stretch is taken off, so 205 and 5 fall into the same row.
        ++shared[control.Order];
        controls.push_back(std::move(control));
    }
    // Stable, so controls with the same order keep the sequence of their elements. Those that give
    // no order have -1 and come first.
    std::ranges::stable_sort(controls, {}, &Control::Order);
    // Keeps the sorted sequence in both halves, which InRows relies on to find neighbours.
    const auto middle =
        std::stable_partition(controls.begin(), controls.end(), [](const Control& c) { return c.Fixed; });
    std::vector<Control> scrolling(std::make_move_iterator(middle), std::make_move_iterator(controls.end()));
    controls.erase(middle, controls.end());
    return {InRows(std::move(controls), shared, parent), InRows(std::move(scrolling), shared, parent)};
}

// The list should be empty on entry. Whatever is in it at the end is added to the layout, and
// whether it is empty decides if the rest gets a scroll area.
void CreateGUIFromParams(const TWidgetParams& elements, QWidget* parent, QVBoxLayout* layout, Widgets& created,
                         bool isInline, bool inlineSmall) {
    // Waits here until all elements are done, since only then is it known whether anything is
    // pinned.
    Widgets flowing;
    TExclusiveCollapsibleContainerWidget* group = nullptr;
    TCollapsibleWidget* section = nullptr;
    std::vector<TCollapsibleWidget*> toExpand;
    for (const TWidgetParam& element : elements) {
        if (!element.mParams) continue;
        Controls controls = MakeControls(element.mParams, parent,
                                         xParamsParsing::ParseToolGuiInfo(element.mParams, TParamsGroup::NONE));
        if (!element.mCollapsible) {
            // Ends the current group, so the next section that opens starts a container of its own
            // below this element.
            group = nullptr;
            std::ranges::move(controls.Pinned, std::back_inserter(created));
            const bool titled = !element.mName.isEmpty() && element.mName != kAppend;
            if (titled && !(isInline && created.empty() && flowing.empty()))
                flowing.push_back(Title(element.mName, parent, inlineSmall));
            std::ranges::move(controls.Scrolling, std::back_inserter(flowing));
            continue;
        }
        // Other collapsible elements add to the section before them: "Append", one with neither a
        // name nor the wish for a missing header, and one that joins. The last also gets its name
        // as a title inside.
        const bool opens =
            element.mName != kAppend && (!element.mName.isEmpty() || element.mNoHeaderButton) && !element.mJoinPrevious;
        if (opens) {
            const bool first = !group;
            if (first) {
                auto container = std::make_unique<TExclusiveCollapsibleContainerWidget>(parent);
                group = container.get();
                flowing.push_back(std::move(container));
            }
            section = new TCollapsibleWidget;
            if (element.mName.isEmpty())
                section->setAbsentHeaderButton(true);
            else
                section->setHeaderText(element.mName);
            if (!element.mIconPath.isEmpty()) section->setHeaderIcon(element.mIconPath);
            if (element.mOnToggled)
                QObject::connect(section, &TCollapsibleWidget::toggled, element.mParams, element.mOnToggled);
            group->addWidget(section);
            if (first) toExpand.push_back(section);
        }
        // The controls made for this element are deleted along with the local list.
        if (!section) continue;  // nothing to join
        if (element.mJoinPrevious) section->addToolWidget(Title(element.mName, parent, inlineSmall), false);
        for (Widgets* const part : {&controls.Pinned, &controls.Scrolling})
            for (auto& control : *part) section->addToolWidget(std::move(control), false);
    }

    if (created.empty()) {
        created = std::move(flowing);
    } else if (!flowing.empty()) {
        // The content owns the widgets released into it and belongs to the scroll area itself, so
        // the list needs to hold only that area.
        auto* const content = new QWidget;
        auto* const column = new QVBoxLayout(content);
        column->setAlignment(Qt::AlignTop);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(6);
        for (auto& widget : flowing) column->addWidget(widget.release());
        auto scroll = std::make_unique<QScrollArea>(parent);
        scroll->setWidgetResizable(true);
        scroll->setFrameShape(QFrame::NoFrame);
        scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        scroll->setWidget(content);
        created.push_back(std::move(scroll));
    }
    // The layout gets bare pointers, and the list goes on owning the widgets.
    for (const auto& widget : created) layout->addWidget(widget.get(), widget->property(kStretch).toInt());
    // The first section of each group is opened, once all of them are filled and in place.
    for (TCollapsibleWidget* const first : toExpand) first->expand();
}

// Deletes the widgets from the last to the first, which also takes them out of their layout and
// parent. It has to happen before the parent is destroyed, as that would delete them a first time
// while the list still holds them.
void ClearCreatedGUIFromParams(Widgets& created) {
    while (!created.empty()) created.pop_back();
}

}  // namespace xPanelGenerator
