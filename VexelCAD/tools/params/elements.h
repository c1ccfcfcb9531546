#pragma once

#include <QImage>
#include <QSizePolicy>
#include <QString>
#include <algorithm>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"

/// A part of a panel. NONE is its top level; a class numbers the parts inside its collapsible elements itself.
enum class TParamsGroup : int { NONE = 0 };
enum class TShortcutCommand : int {};

/// The state of the elements that a tool shows in its panel, one struct a kind. The macros of declare.h make them
/// members of a parameter object and give it the methods that the panel looks for. Tools read and write the members;
/// a change that the panel has to follow goes through those methods.
namespace params {

struct Element {
    bool Visible = true;
    int Order = -1;
    TParamsGroup Group = TParamsGroup::NONE;
    bool FixedLayout = false;
};

/// Drops a change that comes out of the callback or signal of the same element.
class Guard {
public:
    /// Runs the change unless another one of this element is running; tells whether it did.
    template <class Change>
    bool Run(Change&& change) {
        if (m_busy) return false;
        m_busy = true;
        const struct Release {
            bool& busy;
            ~Release() { busy = false; }
        } release{m_busy};
        change();
        return true;
    }

private:
    bool m_busy = false;
};

/// A value that the user changes. `notify` runs while further changes are still dropped.
template <class T>
struct Choice {
    std::function<void(T now, T before)> ChangedCallback;
    std::function<void()> FinishedCallback;  ///< only after changes that the user made
    Guard Lock;

    template <class Notify>
    bool Change(T& value, const T& next, bool force, bool tell, Notify&& notify) {
        if (next == value && !force) return false;
        return Lock.Run([&] {
            const T before = std::exchange(value, next);
            if (tell && ChangedCallback) ChangedCallback(next, before);
            notify();
        });
    }
    void Finish() const {
        if (FinishedCallback) FinishedCallback();
    }
};

template <class T>
struct Number : Element, Choice<T> {
    Number(QString label, QString unit, T value, T min, T max, T step, int order)
        : Element{true, order},
          Default(value),
          Value(value),
          Min(min),
          Max(max),
          Step(step),
          Label(std::move(label)),
          UnitLabel(std::move(unit)) {}

    /// Within the limits; the lower one wins when they contradict each other.
    T Clamped(T value) const { return std::max(Min, std::min(Max, value)); }

    T Default, Value, Min, Max, Step;
    QString Label, UnitLabel;
    bool Pressed = false, Enable = true, DoubleRowLayout = false;
    std::function<void()> ReleasedCallback, PressedCallback;
};

struct Switch : Element, Choice<bool> {
    Switch(QString label, bool value, int order)
        : Element{true, order}, Default(value), Value(value), Label(std::move(label)) {}

    bool Default, Value;
    QString Label;
    bool Enable = true;
};

/// One of several items. What is selected is a place in the list, not the item's number.
struct Selection : Element, Choice<int> {
    Selection(QString label, std::vector<int> items, std::vector<QString> labels, int selected, int order)
        : Element{true, order},
          DefaultSelected(selected),
          Selected(selected),
          Label(std::move(label)),
          ItemLabels(std::move(labels)),
          Items(std::move(items)) {}

    /// The place of an item, or -1.
    int Find(int item) const {
        const auto found = std::find(Items.begin(), Items.end(), item);
        return found == Items.end() ? -1 : static_cast<int>(found - Items.begin());
    }

    int DefaultSelected, Selected;
    QString Label;
    std::vector<QString> ItemLabels;
    std::vector<int> Items;
    bool Enable = true;
};

struct List : Selection {
    using Selection::Selection;

    std::vector<bool> ItemVisibility;
    bool RowVisibilityControls = false, RowRemoveControls = false;
    QString VisibleIconPath, HiddenIconPath, RemoveIconPath;
    std::function<void(int row)> VisibilityToggleCallback, RemoveCallback;
};

struct Button : Element {
    Button(QString label, int order) : Element{true, order}, Label(std::move(label)) {}

    QString Label;
    bool State = false, Enable = true;
    QString IconPath;
    bool IconOnly = false, IconCenterWithText = false, OkCancelButton = false, AIIconAdded = false;
    std::optional<int> MinimalWidth;
    std::optional<TShortcutCommand> ShortcutCommand;
    std::function<void()> InvokeCallback;
};

struct Label : Element {
    enum TAlignment : int { Left = 0, Right = 1, Centre = 2, Justified = 3 };
    Label(QString text, int order) : Element{true, order}, Text(std::move(text)) {}

    QString Text;
    bool BottomBorder = false, Title = false, Enable = true;
    int Alignment = Left;
    bool ForceSingleLine = false, Bold = false;
};

struct LineEdit : Element, Choice<QString> {
    LineEdit(QString label, int order) : Element{true, order}, Label(std::move(label)) {}

    QString Label, Text, Pattern;
    bool Enable = true;
};

struct Line : Element {
    explicit Line(int order, bool border = true, int height = 1)
        : Element{true, order}, BottomBorder(border), Height(height) {}

    bool BottomBorder;
    int Height;
    bool Enable = true;
};

struct Spacer : Element {
    Spacer(int height, int order) : Element{true, order}, Height(height) {}

    int Width = 1, Height;
    QSizePolicy::Policy HPolicy = QSizePolicy::Minimum, VPolicy = QSizePolicy::Fixed;
};

/// What the mouse does on a picture, in pixels from its middle.
struct ImageTouch {
    enum class Kind { Press, Move, Release, Wheel };
    Kind kind;
    double x, y;
    int height;  ///< of the picture
    int steps;   ///< of the wheel
};

struct Image : Element {
    explicit Image(int order) : Element{true, order} {}

    QString ImagePath;
    QImage Image_;
    std::function<QImage(int, int)> ImageFunction;  ///< draws a picture of that width and height
    std::function<void(ImageTouch)> TouchFunction;  ///< hears of the mouse while its left button is held, and the wheel
    int Alignment = Qt::AlignCenter;
};

struct Collapsible : Element {
    Collapsible(QString label, TParamsGroup children, int order)
        : Element{true, order}, Label(std::move(label)), ChildrenGroup(children) {}

    QString Label;
    bool Expanded = false, Enable = true;
    TParamsGroup ChildrenGroup;
    QString IconPath;
    bool IconOnly = false;
    std::vector<TTool> EnabledFor;  ///< the tools that open it; without any a click does
    TToolLayer ToolLayer = TToolLayer::Default;
    std::function<void(bool)> ExpandedCallback;
    std::function<void()> ToolCallback;
};

/// The panel of another parameter object, or of a layer's tool, within this one.
struct ActiveTool : Element {
    explicit ActiveTool(int order, QObject* params = nullptr) : Element{true, order}, Params(params) {}

    bool Inline = false, FixedWidth = false;
    std::vector<TTool> EnabledFor;
    TToolLayer ToolLayer = TToolLayer::Default;
    int Margin = 6;
    QObject* Params;
};

struct View : Element {
    View(TViewMode mode, int order) : Element{true, order}, ViewMode(mode) {}

    TViewMode ViewMode;
};

}  // namespace params
