#pragma once

#include <QMetaObject>
#include <QPointer>
#include <QSizePolicy>
#include <functional>
#include <optional>

#include "VexelCAD/gui/params/TToolGuiInfo.h"
#include "VexelCAD/tools/params/elements.h"

/// What ties a control of a panel to its element of a parameter object. Methods are called by their places; they run at
/// once. When the object is gone, or answers with another type, the fallback stands.
class ElementBinding {
public:
    ElementBinding(QObject* params, TToolMethods methods) : m_params(params), m_methods(std::move(methods)) {}

    template <class T>
    T Get(int place, T fallback = {}) const {
        if (m_params)
            QMetaObject::invokeMethod(m_params, Name(place), Qt::DirectConnection,
                                      QReturnArgument<T>(TypeText<T>, fallback));
        return fallback;
    }
    void Invoke(int place) const {
        if (m_params) QMetaObject::invokeMethod(m_params, Name(place), Qt::DirectConnection);
    }
    template <class T>
    void Set(int place, const T& value) const {
        if (m_params)
            QMetaObject::invokeMethod(m_params, Name(place), Qt::DirectConnection, QArgument<T>(TypeText<T>, value));
    }
    /// Runs the reaction inside every emit of that signal, as long as the control lives.
    void On(int place, QObject* control, std::function<void()> reaction) const;

private:
    template <class T>
    static const char* const TypeText;

    QByteArray NameOf(int place) const { return m_methods.value(place).second.toUtf8(); }
    const char* Name(int place) const {
        m_name = NameOf(place);
        return m_name.constData();
    }

    QPointer<QObject> m_params;
    TToolMethods m_methods;
    mutable QByteArray m_name;
};

// As the declarations of parameter objects spell them.
template <>
inline const char* const ElementBinding::TypeText<bool> = "bool";
template <>
inline const char* const ElementBinding::TypeText<int> = "int";
template <>
inline const char* const ElementBinding::TypeText<float> = "float";
template <>
inline const char* const ElementBinding::TypeText<double> = "double";
template <>
inline const char* const ElementBinding::TypeText<QString> = "QString";
template <>
inline const char* const ElementBinding::TypeText<QImage> = "QImage";
template <>
inline const char* const ElementBinding::TypeText<QObject*> = "QObject*";
template <>
inline const char* const ElementBinding::TypeText<QSizePolicy::Policy> = "QSizePolicy::Policy";
template <>
inline const char* const ElementBinding::TypeText<std::vector<int>> = "std::vector<int>";
template <>
inline const char* const ElementBinding::TypeText<std::vector<bool>> = "std::vector<bool>";
template <>
inline const char* const ElementBinding::TypeText<std::vector<QString>> = "std::vector<QString>";
template <>
inline const char* const ElementBinding::TypeText<std::vector<TTool>> = "std::vector<TTool>";
template <>
inline const char* const ElementBinding::TypeText<TToolLayer> = "TToolLayer";
template <>
inline const char* const ElementBinding::TypeText<std::optional<int>> = "std::optional<int>";
template <>
inline const char* const ElementBinding::TypeText<std::function<QImage(int, int)>> = "std::function<QImage(int,int)>";
template <>
inline const char* const ElementBinding::TypeText<std::function<void(params::ImageTouch)>> =
    "std::function<void(params::ImageTouch)>";

/// A control of a panel, as the panel places it.
class ToolElement {
public:
    ToolElement(QObject* params, const TToolMethods& methods, int order, int fixedLayout)
        : m_element(params, methods), m_order(order), m_fixedLayout(fixedLayout) {}
    virtual ~ToolElement() = default;

    int GetOrder() const { return m_element.Get(m_order, -1); }
    bool GetFixedLayout() const { return m_element.Get(m_fixedLayout, false); }

protected:
    /// Shows and enables the control now and after each change.
    void FollowVisible(QWidget* control, int getter, int signal) const;
    void FollowEnable(QWidget* control, int getter, int signal) const;

    ElementBinding m_element;

private:
    int m_order, m_fixedLayout;
};
