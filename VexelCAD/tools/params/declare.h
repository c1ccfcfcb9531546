/*
 * Expands each element into a public params member plus invokable getters, setters and signals
 * around it. For numbers, switches, selections and line texts, both setter paths end in Change,
 * which drops equal values unless forced and calls made while the same element is already
 * changing. The panel's path runs ChangedCallback without emitting the change signal; the Emit
 * path emits it, and runs the callback only if tell is true. Numbers are clamped before the
 * comparison: with limits 0.1 and 10 and value 3, 12 is stored as 10 and the callback gets (10,
 * 3); a second 12 changes nothing.
 */
#pragma once

#include <QObject>

#include "VexelCAD/tools/params/elements.h"

/// Declares the elements of a parameter object, a QObject with Q_OBJECT: each macro adds a member of that name, and the
/// methods and signals by which the panel finds and drives it. The panel calls them by name and place, so their names,
/// their return types as text and their number are fixed.
///
/// For the tool itself: SetNAMEEmit changes a value so that the panel follows; SetNAMEVisible and SetNAMEEnable do the
/// same for the element.

#define PARAM_GET(Type, E, Name, Expression) \
    Q_INVOKABLE Type Get##E##Name() const {  \
        return Expression;                   \
    }

// Part of every element macro, which must itself declare the member E; the getters may name E
// before its declaration because member function bodies are compiled against the complete class.
// The closing public section matters, since a class starts private and the code that follows
// relies on this access. std::exchange stores the new flag and returns the old one, so a slot
// already reads the new state: going from true to false emits once, and a second false emits
// nothing. Order, Group and FixedLayout have no signal here, so writing them announces nothing.
// Kind becomes part of a method name, such as IsParamLabel for PARAM_LABEL(Param, ...).
#define PARAM_COMMON(E, Kind)                                                \
Q_SIGNALS:                                                                   \
    void Notify##E##VisibleChanged();                                        \
                                                                             \
public:                                                                      \
    PARAM_GET(bool, E, Visible, E.Visible)                                   \
    PARAM_GET(int, E, Order, E.Order)                                        \
    PARAM_GET(TParamsGroup, E, Group, E.Group)                               \
    PARAM_GET(bool, E, FixedLayout, E.FixedLayout)                           \
    Q_INVOKABLE bool Is##E##Kind() const {                                   \
        return true;                                                         \
    }                                                                        \
    void Set##E##Visible(bool on) {                                          \
        if (std::exchange(E.Visible, on) != on) Notify##E##VisibleChanged(); \
    }

// Kept apart from PARAM_COMMON because Spacer, Image, ActiveTool and View have no Enable member,
// and the getter would not compile for them. The flag is only stored and announced: the value
// setters don't look at it, so a tool can still change an element while Enable is false. No Guard
// protects this setter. A slot that sets the same state again ends there, because the exchanged
// values are equal, but one that sets the opposite state emits a nested signal before the first
// emission has finished. Like PARAM_COMMON, it switches to the signals section and must return to
// public for what follows.
#define PARAM_ENABLE(E)                                                    \
Q_SIGNALS:                                                                 \
    void Notify##E##EnableChanged();                                       \
                                                                           \
public:                                                                    \
    PARAM_GET(bool, E, Enable, E.Enable)                                   \
    void Set##E##Enable(bool on) {                                         \
        if (std::exchange(E.Enable, on) != on) Notify##E##EnableChanged(); \
    }

/// label, unit, value, lowest, highest, step, order
#define PARAM_NUMBER(T, E, ...)                                                             \
    PARAM_COMMON(E, Parameter)                                                              \
    PARAM_ENABLE(E)                                                                         \
Q_SIGNALS:                                                                                  \
    void Notify##E##Changed();                                                              \
    void Notify##E##AllChanged();                                                           \
                                                                                            \
public:                                                                                     \
    PARAM_GET(T, E, Value, E.Value)                                                         \
    PARAM_GET(T, E, Min, E.Min)                                                             \
    PARAM_GET(T, E, Max, E.Max)                                                             \
    PARAM_GET(T, E, Step, E.Step)                                                           \
    PARAM_GET(QString, E, Label, E.Label)                                                   \
    PARAM_GET(QString, E, UnitLabel, E.UnitLabel)                                           \
    PARAM_GET(bool, E, DoubleRowLayout, E.DoubleRowLayout)                                  \
    Q_INVOKABLE void Set##E##Pressed() {                                                    \
        E.Pressed = true;                                                                   \
        if (E.PressedCallback) E.PressedCallback();                                         \
    }                                                                                       \
    Q_INVOKABLE void Set##E##Released() {                                                   \
        E.Pressed = false;                                                                  \
        if (E.ReleasedCallback) E.ReleasedCallback();                                       \
    }                                                                                       \
    Q_INVOKABLE void Set##E(T value) {                                                      \
        E.Change(E.Value, E.Clamped(value), false, true, [] {});                            \
    }                                                                                       \
    void Set##E##Emit(T value, bool tell) {                                                 \
        E.Change(E.Value, E.Clamped(value), false, tell, [this] { Notify##E##Changed(); }); \
    }                                                                                       \
    params::Number<T> E{__VA_ARGS__};

/// label, value, order
#define PARAM_SWITCH(E, ...)                                                     \
    PARAM_COMMON(E, Parameter)                                                   \
    PARAM_ENABLE(E)                                                              \
Q_SIGNALS:                                                                       \
    void Notify##E##Changed();                                                   \
                                                                                 \
public:                                                                          \
    PARAM_GET(bool, E, Value, E.Value)                                           \
    PARAM_GET(QString, E, Label, E.Label)                                        \
    Q_INVOKABLE void Set##E(bool value) {                                        \
        E.Change(E.Value, value, false, true, [this] { E.Finish(); });           \
    }                                                                            \
    void Set##E##Emit(bool value, bool tell, bool force = false) {               \
        E.Change(E.Value, value, force, tell, [this] { Notify##E##Changed(); }); \
    }                                                                            \
    params::Switch E{__VA_ARGS__};

// Shared by PARAM_COMBOBOX and PARAM_LIST, which declare E. Selected is an index, so with Items
// {10, 20, 30} SelectedItemEmit(20) selects place 1, while 40 is not found and leaves everything
// as it was; of duplicates, the first is taken. The setters that take a place store it as given,
// so callers keep it within Items. SetItems replaces both lists, which run in parallel, without
// touching Selected or emitting: place 2 then means the new third item. To announce that under an
// unchanged place, SelectedEmit needs force. After a user's choice, Finish runs inside the lock,
// so its callback can't change the selection again.
#define PARAM_SELECTION(E)                                                                                          \
    PARAM_ENABLE(E)                                                                                                 \
Q_SIGNALS:                                                                                                          \
    void Notify##E##SelectionChanged();                                                                             \
    void Notify##E##AllChanged();                                                                                   \
                                                                                                                    \
public:                                                                                                             \
    PARAM_GET(int, E, Selected, E.Selected)                                                                         \
    PARAM_GET(QString, E, Label, E.Label)                                                                           \
    PARAM_GET(std::vector<int>, E, Items, E.Items)                                                                  \
    PARAM_GET(std::vector<QString>, E, ItemLabels, E.ItemLabels)                                                    \
    Q_INVOKABLE void Set##E##Selected(int selected, bool force) {                                                   \
        E.Change(E.Selected, selected, force, true, [this] { E.Finish(); });                                        \
    }                                                                                                               \
    Q_INVOKABLE void Set##E##Selected(int selected) {                                                               \
        Set##E##Selected(selected, false);                                                                          \
    }                                                                                                               \
    void Set##E##Items(std::vector<int> items, std::vector<QString> labels) {                                       \
        E.Items = std::move(items);                                                                                 \
        E.ItemLabels = std::move(labels);                                                                           \
    }                                                                                                               \
    void Set##E##SelectedEmit(int selected, bool tell, bool force = false) {                                        \
        E.Change(E.Selected, selected, force, tell, [this] { Notify##E##SelectionChanged(); });                     \
    }                                                                                                               \
    template <class Item>                                                                                           \
    void Set##E##SelectedItemEmit(Item item, bool tell, bool force = false) {                                       \
        if (const int place = E.Find(static_cast<int>(item)); place >= 0) Set##E##SelectedEmit(place, tell, force); \
    }

/// label, items, their labels, selected place, order
#define PARAM_COMBOBOX(E, ...) \
    PARAM_COMMON(E, Combobox)  \
    PARAM_SELECTION(E)         \
    params::Selection E{__VA_ARGS__};

/// the same
#define PARAM_LIST(E, ...)                                               \
    PARAM_COMMON(E, List)                                                \
    PARAM_SELECTION(E)                                                   \
Q_SIGNALS:                                                               \
    void Notify##E##ItemVisibilityChanged();                             \
                                                                         \
public:                                                                  \
    PARAM_GET(std::vector<bool>, E, ItemVisibility, E.ItemVisibility)    \
    PARAM_GET(bool, E, RowVisibilityControls, E.RowVisibilityControls)   \
    PARAM_GET(bool, E, RowRemoveControls, E.RowRemoveControls)           \
    PARAM_GET(QString, E, VisibleIconPath, E.VisibleIconPath)            \
    PARAM_GET(QString, E, HiddenIconPath, E.HiddenIconPath)              \
    PARAM_GET(QString, E, RemoveIconPath, E.RemoveIconPath)              \
    Q_INVOKABLE void Invoke##E##VisibilityToggle(int row) {              \
        if (E.VisibilityToggleCallback) E.VisibilityToggleCallback(row); \
    }                                                                    \
    Q_INVOKABLE void Invoke##E##Remove(int row) {                        \
        if (E.RemoveCallback) E.RemoveCallback(row);                     \
    }                                                                    \
    void Set##E##ItemVisibilityEmit(std::vector<bool> visibility) {      \
        E.ItemVisibility = std::move(visibility);                        \
        Notify##E##ItemVisibilityChanged();                              \
    }                                                                    \
    params::List E{__VA_ARGS__};

/// label, order
#define PARAM_BUTTON(E, ...)                                                          \
    PARAM_COMMON(E, Function)                                                         \
    PARAM_ENABLE(E)                                                                   \
Q_SIGNALS:                                                                            \
    void Notify##E##StateChanged();                                                   \
                                                                                      \
public:                                                                               \
    Q_INVOKABLE void Invoke##E() {                                                    \
        if (E.InvokeCallback) E.InvokeCallback();                                     \
    }                                                                                 \
    Q_INVOKABLE QString GetInvoke##E##Label() const {                                 \
        return E.Label;                                                               \
    }                                                                                 \
    PARAM_GET(bool, E, State, E.State)                                                \
    PARAM_GET(QString, E, IconPath, E.IconPath)                                       \
    PARAM_GET(bool, E, IconOnly, E.IconOnly)                                          \
    PARAM_GET(bool, E, AIIconAdded, E.AIIconAdded)                                    \
    PARAM_GET(bool, E, IconCenterWithText, E.IconCenterWithText)                      \
    PARAM_GET(bool, E, OkCancelButton, E.OkCancelButton)                              \
    PARAM_GET(std::optional<int>, E, MinimalWidth, E.MinimalWidth)                    \
    PARAM_GET(std::optional<TShortcutCommand>, E, ShortcutCommand, E.ShortcutCommand) \
    void Set##E##State(bool on) {                                                     \
        if (std::exchange(E.State, on) != on) Notify##E##StateChanged();              \
    }                                                                                 \
    params::Button E{__VA_ARGS__};

/// text, order
#define PARAM_LABEL(E, ...)                                                \
    PARAM_COMMON(E, Label)                                                 \
    PARAM_ENABLE(E)                                                        \
Q_SIGNALS:                                                                 \
    void Notify##E##TextChanged();                                         \
                                                                           \
public:                                                                    \
    PARAM_GET(QString, E, Text, E.Text)                                    \
    PARAM_GET(bool, E, BottomBorder, E.BottomBorder)                       \
    PARAM_GET(bool, E, Title, E.Title)                                     \
    PARAM_GET(bool, E, ForceSingleLine, E.ForceSingleLine)                 \
    PARAM_GET(int, E, Alignment, E.Alignment)                              \
    PARAM_GET(bool, E, Bold, E.Bold)                                       \
    void Set##E##Text(const QString& text) {                               \
        if (std::exchange(E.Text, text) != text) Notify##E##TextChanged(); \
    }                                                                      \
    params::Label E{__VA_ARGS__};

/// label, order
#define PARAM_LINE_EDIT(E, ...)                                                        \
    PARAM_COMMON(E, LineEdit)                                                          \
    PARAM_ENABLE(E)                                                                    \
Q_SIGNALS:                                                                             \
    void Notify##E##TextChanged();                                                     \
    void Notify##E##PatternChanged();                                                  \
                                                                                       \
public:                                                                                \
    PARAM_GET(QString, E, Text, E.Text)                                                \
    PARAM_GET(QString, E, Pattern, E.Pattern)                                          \
    PARAM_GET(QString, E, Label, E.Label)                                              \
    Q_INVOKABLE void Set##E##Text(const QString& text) {                               \
        E.Change(E.Text, text, false, true, [this] { E.Finish(); });                   \
    }                                                                                  \
    Q_INVOKABLE void Set##E##Pattern(const QString& pattern) {                         \
        if (std::exchange(E.Pattern, pattern) != pattern) Notify##E##PatternChanged(); \
    }                                                                                  \
    void Set##E##TextEmit(const QString& text, bool tell) {                            \
        E.Change(E.Text, text, false, tell, [this] { Notify##E##TextChanged(); });     \
    }                                                                                  \
    params::LineEdit E{__VA_ARGS__};

/// order, bottom border, height
#define PARAM_LINE(E, ...)                           \
    PARAM_COMMON(E, Line)                            \
    PARAM_ENABLE(E)                                  \
    PARAM_GET(bool, E, BottomBorder, E.BottomBorder) \
    PARAM_GET(int, E, Height, E.Height)              \
    params::Line E{__VA_ARGS__};

/// height, order
#define PARAM_SPACER(E, ...)                              \
    PARAM_COMMON(E, Spacer)                               \
    PARAM_GET(int, E, Width, E.Width)                     \
    PARAM_GET(int, E, Height, E.Height)                   \
    PARAM_GET(QSizePolicy::Policy, E, HPolicy, E.HPolicy) \
    PARAM_GET(QSizePolicy::Policy, E, VPolicy, E.VPolicy) \
    params::Spacer E{__VA_ARGS__};

/// order
#define PARAM_IMAGE(E, ...)                                                             \
    PARAM_COMMON(E, Image)                                                              \
Q_SIGNALS:                                                                              \
    void Notify##E##ImagePathChanged();                                                 \
    void Notify##E##ImageChanged();                                                     \
    void Notify##E##GetImageFunctionChanged();                                          \
    void Notify##E##ImageModified();                                                    \
                                                                                        \
public:                                                                                 \
    PARAM_GET(QString, E, ImagePath, E.ImagePath)                                       \
    PARAM_GET(int, E, Alignment, E.Alignment)                                           \
    PARAM_GET(QImage, E, Image, E.Image_)                                               \
    Q_INVOKABLE std::function<QImage(int, int)> Get##E##GetImageFunction() const {      \
        return E.ImageFunction;                                                         \
    }                                                                                   \
    Q_INVOKABLE std::function<void(params::ImageTouch)> Get##E##TouchFunction() const { \
        return E.TouchFunction;                                                         \
    }                                                                                   \
    params::Image E{__VA_ARGS__};

/// label, group of the children, order
#define PARAM_COLLAPSIBLE(E, ...)                              \
    PARAM_COMMON(E, Collapsible)                               \
    PARAM_ENABLE(E)                                            \
Q_SIGNALS:                                                     \
    void Notify##E##LabelChanged();                            \
    void Notify##E##ExpandedChanged();                         \
    void Notify##E##IconChanged();                             \
                                                               \
public:                                                        \
    PARAM_GET(QString, E, Label, E.Label)                      \
    PARAM_GET(bool, E, Expanded, E.Expanded)                   \
    PARAM_GET(QString, E, IconPath, E.IconPath)                \
    PARAM_GET(bool, E, IconOnly, E.IconOnly)                   \
    PARAM_GET(TParamsGroup, E, ChildrenGroup, E.ChildrenGroup) \
    PARAM_GET(std::vector<TTool>, E, EnabledFor, E.EnabledFor) \
    PARAM_GET(TToolLayer, E, ToolLayer, E.ToolLayer)           \
    Q_INVOKABLE void Set##E##Expanded(bool on) {               \
        if (std::exchange(E.Expanded, on) == on) return;       \
        if (E.ExpandedCallback) E.ExpandedCallback(on);        \
    }                                                          \
    Q_INVOKABLE void Set##E##ExpandedEmit(bool on) {           \
        if (E.Expanded == on) return;                          \
        Set##E##Expanded(on);                                  \
        Notify##E##ExpandedChanged();                          \
    }                                                          \
    Q_INVOKABLE void E##InvokeToolInvokable() {                \
        if (E.ToolCallback) E.ToolCallback();                  \
    }                                                          \
    params::Collapsible E{__VA_ARGS__};

/// order, parameter object
#define PARAM_ACTIVE_TOOL(E, ...)                              \
    PARAM_COMMON(E, ActiveTool)                                \
    PARAM_GET(TToolLayer, E, ToolLayer, E.ToolLayer)           \
    PARAM_GET(std::vector<TTool>, E, EnabledFor, E.EnabledFor) \
    PARAM_GET(int, E, Margin, E.Margin)                        \
    PARAM_GET(bool, E, Inline, E.Inline)                       \
    PARAM_GET(QObject*, E, Params, E.Params)                   \
    PARAM_GET(bool, E, FixedWidth, E.FixedWidth)               \
    params::ActiveTool E{__VA_ARGS__};

/// view mode, order
#define PARAM_VIEW(E, ...)                        \
    PARAM_COMMON(E, ViewWidget)                   \
    PARAM_GET(TViewMode, E, ViewMode, E.ViewMode) \
    params::View E{__VA_ARGS__};
