#pragma once

#include <QObject>
#include <functional>

/// Turns a signal that is known only by its number into a call.
class Relay : public QObject {
    Q_OBJECT
public:
    Relay(QObject* parent, std::function<void()> reaction) : QObject(parent), m_reaction(std::move(reaction)) {}
    Q_INVOKABLE void Pass() { m_reaction(); }

private:
    std::function<void()> m_reaction;
};
