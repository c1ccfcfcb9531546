#pragma once

#include <QObject>

/// A property for QML with its getter, its setter and a signal that tells only of real changes.
#define QV_PROPERTY(Type, name, Setter)                               \
    Q_PROPERTY(Type name READ name WRITE Setter NOTIFY name##Changed) \
public:                                                               \
    Type name() const {                                               \
        return m_##name;                                              \
    }                                                                 \
    void Setter(const Type& value) {                                  \
        if (m_##name == value) return;                                \
        m_##name = value;                                             \
        emit name##Changed();                                         \
    }                                                                 \
    Q_SIGNAL void name##Changed();                                    \
                                                                      \
private:                                                              \
    Type m_##name{};
