/*
 * Turns the meta-object of a parameter object into the list of elements that a panel is built
 * from. Elements are found by the names of their methods alone: a visibility notification reveals
 * a name, a marker method tells its kind, and the kind's list says which further methods must
 * exist. Their indexes are stored in the order of that list, which the widgets rely on. A
 * collapsible starts the same search again for the group of its children. Whatever has a marker
 * but is incomplete is logged and left out, while the rest goes on.
 */
#include "VexelCAD/gui/params/xParamsParsing.h"

#include <QMetaMethod>
#include <QMetaType>

#include "foundation/log/xLog.h"

namespace {

// The parts of a signature around an element's name: Get and Value() around SizeRatio make
// GetSizeRatioValue(). A %1 in the suffix is replaced by the type of the value.
struct Method {
    const char *Prefix, *Suffix;
    // Set for methods that a switch doesn't need. They are passed over when the value is a bool,
    // instead of being reported as missing.
    bool OnlyNumbers = false;
};
// Word ends the name of the marker method, as Parameter does in IsSizeRatioParameter(). The order
// of Methods is the order in which the widgets receive them.
struct Kind {
    TGUIItem Item;
    const char* Word;
    std::vector<Method> Methods;
};

/// The widgets find the methods by these places.
const std::vector<Kind>& Kinds() {
    // Combobox and List both copy this list, so a change here moves places in both. It has to
    // stand before kinds, whose initialiser reads it.
    static const std::vector<Method> selection{{"Get", "Selected()"},
                                               {"Set", "Selected(int)"},
                                               {"Notify", "SelectionChanged()"},
                                               {"Get", "Label()"},
                                               {"Get", "Items()"},
                                               {"Get", "ItemLabels()"},
                                               {"Get", "Visible()"},
                                               {"Notify", "VisibleChanged()"},
                                               {"Get", "Enable()"},
                                               {"Notify", "EnableChanged()"},
                                               {"Notify", "AllChanged()"},
                                               {"Get", "Order()"},
                                               {"Get", "FixedLayout()"}};
    // What a list has beyond a combobox. These follow the 13 entries of selection, so
    // ItemVisibility() is place 13 and ItemVisibilityChanged() is place 21. An entry added to
    // selection shifts them all.
    static const std::vector<Method> rows{
        {"Get", "ItemVisibility()"},         {"Get", "RowVisibilityControls()"}, {"Get", "RowRemoveControls()"},
        {"Get", "VisibleIconPath()"},        {"Get", "HiddenIconPath()"},        {"Get", "RemoveIconPath()"},
        {"Invoke", "VisibilityToggle(int)"}, {"Invoke", "Remove(int)"},          {"Notify", "ItemVisibilityChanged()"}};
    // An entry can't be moved, inserted or dropped without changing the widget that reads it by
    // number. Places count only the entries that are kept: Visible() is place 9 for a number, but
    // place 4 for a switch, which is the number that TToolSwitcher passes to FollowVisible. An
    // empty prefix puts the element's name first, as in MoreInvokeToolInvokable().
    static const std::vector<Kind> kinds{{TGUIItem::Parameter,
                                          "Parameter",
                                          {{"Get", "Value()"},
                                           {"Set", "(%1)"},
                                           {"Notify", "Changed()"},
                                           {"Get", "Label()"},
                                           {"Get", "Min()", true},
                                           {"Get", "Max()", true},
                                           {"Get", "Step()", true},
                                           {"Set", "Pressed()", true},
                                           {"Set", "Released()", true},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Enable()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Notify", "AllChanged()", true},
                                           {"Get", "Order()"},
                                           {"Get", "UnitLabel()", true},
                                           {"Get", "DoubleRowLayout()", true},
                                           {"Get", "FixedLayout()"}}},
                                         {TGUIItem::Function,
                                          "Function",
                                          {{"Invoke", "()"},
                                           {"GetInvoke", "Label()"},
                                           {"Get", "State()"},
                                           {"Notify", "StateChanged()"},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Enable()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "IconPath()"},
                                           {"Get", "IconOnly()"},
                                           {"Get", "AIIconAdded()"},
                                           {"Get", "IconCenterWithText()"},
                                           {"Get", "OkCancelButton()"},
                                           {"Get", "FixedLayout()"},
                                           {"Get", "MinimalWidth()"},
                                           {"Get", "ShortcutCommand()"}}},
                                         {TGUIItem::Label,
                                          "Label",
                                          {{"Get", "Text()"},
                                           {"Notify", "TextChanged()"},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "BottomBorder()"},
                                           {"Get", "Title()"},
                                           {"Get", "ForceSingleLine()"},
                                           {"Get", "Enable()"},
                                           {"Get", "Alignment()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Get", "FixedLayout()"},
                                           {"Get", "Bold()"}}},
                                         {TGUIItem::Image,
                                          "Image",
                                          {{"Get", "ImagePath()"},
                                           {"Get", "Alignment()"},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "FixedLayout()"},
                                           {"Notify", "ImagePathChanged()"},
                                           {"Notify", "ImageChanged()"},
                                           {"Get", "Image()"},
                                           {"Notify", "GetImageFunctionChanged()"},
                                           {"Get", "GetImageFunction()"},
                                           {"Notify", "ImageModified()"},
                                           {"Get", "TouchFunction()"}}},
                                         {TGUIItem::Combobox, "Combobox", selection},
                                         {TGUIItem::List, "List",
                                          [] {
                                              // The shared entries come first, so places 0 to 12
                                              // mean the same for a list as for a combobox. The
                                              // lambda needs no capture because both vectors are
                                              // static.
                                              std::vector<Method> all = selection;
                                              all.insert(all.end(), rows.begin(), rows.end());
                                              return all;
                                          }()},
                                         {TGUIItem::Line,
                                          "Line",
                                          {{"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "BottomBorder()"},
                                           {"Get", "Height()"},
                                           {"Get", "Enable()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Get", "FixedLayout()"}}},
                                         {TGUIItem::Spacer,
                                          "Spacer",
                                          {{"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "Width()"},
                                           {"Get", "Height()"},
                                           {"Get", "HPolicy()"},
                                           {"Get", "VPolicy()"},
                                           {"Get", "FixedLayout()"}}},
                                         {TGUIItem::ActiveTool,
                                          "ActiveTool",
                                          {{"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "ToolLayer()"},
                                           {"Get", "EnabledFor()"},
                                           {"Get", "Margin()"},
                                           {"Get", "Inline()"},
                                           {"Get", "Params()"},
                                           {"Get", "FixedLayout()"},
                                           {"Get", "FixedWidth()"}}},
                                         {TGUIItem::LineEdit,
                                          "LineEdit",
                                          {{"Get", "Text()"},
                                           {"Set", "Text(QString)"},
                                           {"Notify", "TextChanged()"},
                                           {"Get", "Pattern()"},
                                           {"Set", "Pattern(QString)"},
                                           {"Notify", "PatternChanged()"},
                                           {"Get", "Label()"},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Enable()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "FixedLayout()"}}},
                                         {TGUIItem::Collapsible,
                                          "Collapsible",
                                          {{"Get", "Label()"},
                                           {"Notify", "LabelChanged()"},
                                           {"Get", "Expanded()"},
                                           {"Notify", "ExpandedChanged()"},
                                           {"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Enable()"},
                                           {"Notify", "EnableChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "IconPath()"},
                                           {"Get", "IconOnly()"},
                                           {"Notify", "IconChanged()"},
                                           {"Set", "ExpandedEmit(bool)"},
                                           {"", "InvokeToolInvokable()"},
                                           {"Get", "EnabledFor()"},
                                           {"Get", "FixedLayout()"},
                                           {"Set", "Expanded(bool)"},
                                           {"Get", "ToolLayer()"}}},
                                         {TGUIItem::ViewWidget,
                                          "ViewWidget",
                                          {{"Get", "Visible()"},
                                           {"Notify", "VisibleChanged()"},
                                           {"Get", "Order()"},
                                           {"Get", "FixedLayout()"},
                                           {"Get", "ViewMode()"}}}};
    return kinds;
}

// Asks the object for a group through a getter named after the element: "Group" calls
// GetAngleGroup for the group that Angle stands in, "ChildrenGroup" calls GetMoreChildrenGroup for
// the one that More opens.
TParamsGroup GroupOf(const QObject* params, const QString& name, const char* which) {
    // Stays NONE when the getter doesn't exist or can't be invoked, since the result of the call
    // isn't looked at. An element without a group getter is therefore treated as one of group
    // NONE.
    TParamsGroup group = TParamsGroup::NONE;
    // A direct connection runs the getter before invokeMethod returns, which a return value
    // requires. The cast is needed because invokeMethod takes an object that isn't const.
    QMetaObject::invokeMethod(const_cast<QObject*>(params), ("Get" + name + which).toUtf8().constData(),
                              Qt::DirectConnection, Q_RETURN_ARG(TParamsGroup, group));
    return group;
}

// Logs one line for an element that gets no control, such as "SampleParams: no control for Closed,
// which lacks SetClosed(bool)." The reason has to fit into that sentence after the comma.
void Refuse(const QObject* params, const QString& element, const QString& why) {
    logging::xGlobalLogger::GetLogger()->WriteString(
        QString("%1: no control for %2, %3.").arg(params->metaObject()->className(), element, why));
}

/// Collects the element's methods; false when one is missing.
bool FindMethods(const QMetaObject* meta, const Kind& kind, TToolGuiInfo::Element& element, QString& missing) {
    // The type has to be known before the list is walked, because it decides which entries apply
    // and completes the setter's signature.
    if (kind.Item == TGUIItem::Parameter) {
        const int value = meta->indexOfMethod(("Get" + element.Name + "Value()").toUtf8());
        // The 0 for a missing getter never gets as far as the setter's signature: Value() is the
        // first entry of this kind, so its absence ends the search below.
        element.ValueType = value < 0 ? 0 : meta->method(value).returnType();
    }
    // Stops at the first method that isn't there, so the message names just that one. The element
    // then holds only part of its methods, and the caller has to drop it.
    for (const auto& [prefix, suffix, onlyNumbers] : kind.Methods) {
        if (onlyNumbers && element.ValueType == QMetaType::Bool) continue;
        QString signature = prefix + element.Name + suffix;
        // For SizeRatio this makes SetSizeRatio(float), for Closed SetClosed(bool). The setter
        // must take exactly the type that the getter returns; one that takes a double for a float
        // value counts as missing.
        if (signature.contains("%1")) signature = signature.arg(QMetaType::typeName(element.ValueType));
        // The lookup compares text, so the signature needs the normalised form in which the
        // meta-object stores its own.
        const int index = meta->indexOfMethod(QMetaObject::normalizedSignature(signature.toUtf8()));
        if (index < 0) {
            missing = signature;
            return false;
        }
        // The position in this list is what the widgets use, so nothing may be appended for a
        // method that is absent. An empty place would have to be agreed on with them.
        element.Methods.append({index, meta->method(index).name()});
    }
    return true;
}

}  // namespace

// Walks the methods in the order of the meta-object, inherited ones first, so elements come out as
// they were declared. Their Order() isn't read here; it is only looked up like the other methods.
TToolGuiInfo xParamsParsing::ParseToolGuiInfo(const QObject* params, TParamsGroup group) {
    static const QString first = "Notify", last = "VisibleChanged";
    TToolGuiInfo info;
    const QMetaObject* const meta = params->metaObject();
    for (int i = 0; i < meta->methodCount(); ++i) {
        const QString method = meta->method(i).name();
        // Each kind has this notification in its list, so it can serve as the sign of an element.
        // One that lacks it isn't noticed at all, and nothing is logged.
        if (!method.startsWith(first) || !method.endsWith(last)) continue;
        // NotifySizeRatioVisibleChanged has 29 characters. Without the 6 in front and the 14 at
        // the end, 9 remain from position 6: SizeRatio.
        const QString name = method.mid(first.size(), method.size() - first.size() - last.size());
        // Elements of other groups are passed over without a message. They turn up when the
        // collapsible that names their group is parsed.
        if (GroupOf(params, name, "Group") != group) continue;
        for (const Kind& kind : Kinds()) {
            // The marker only has to exist; it isn't called. The search goes on after a match, so
            // a name with markers of two kinds is tried as both.
            if (meta->indexOfMethod(("Is" + name + kind.Word + "()").toUtf8()) < 0) continue;
            TToolGuiInfo::Element element{kind.Item, name, 0, {}, {}};
            // A refusal concerns this element alone. The partly filled one is discarded at the end
            // of the round, and the panel is built from the others.
            if (QString missing; !FindMethods(meta, kind, element, missing)) {
                Refuse(params, name, "which lacks " + missing);
                continue;
            }
            if (kind.Item == TGUIItem::Collapsible) {
                const TParamsGroup children = GroupOf(params, name, "ChildrenGroup");
                // A collapsible whose children were in its own group would find itself again and
                // recurse without end. NONE is refused as well, because it is also what GroupOf
                // gives when there is no getter for the children's group.
                if (children == TParamsGroup::NONE || children == group) {
                    Refuse(params, name, "whose children have no group of their own");
                    continue;
                }
                // For More this searches group 1 and yields an info that holds only Angle.
                // Collapsibles among the children are handled by that call in the same way, one
                // level further down.
                element.Children.push_back(ParseToolGuiInfo(params, children));
            }
            info.mElements.push_back(std::move(element));
        }
    }
    return info;
}
