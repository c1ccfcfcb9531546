/*
 * Holds a slider's state and announces its changes. The setters go through one template that
 * compares, stores and then signals, so setting the same value again is silent.
 */
#pragma once

#include <QObject>
#include <QString>

/// What a tool panel's slider shows.
class TSliderParams : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    double value() const { return m_value; }
    bool isEnabled() const { return m_enabled; }
    double maximum() const { return m_maximum; }
    QString label() const { return m_label; }
    QString unit() const { return m_unit; }

    void setValue(double value) { Change(m_value, value, &TSliderParams::valueUpdated); }
    void setEnabled(bool value) { Change(m_enabled, value, &TSliderParams::enabledUpdated); }
    void setMaximum(double value) { Change(m_maximum, value, &TSliderParams::maximumUpdated); }
    void setLabel(const QString& value) { Change(m_label, value, &TSliderParams::labelUpdated); }
    void setUnit(const QString& value) { Change(m_unit, value, &TSliderParams::unitUpdated); }

signals:
    void valueUpdated(double value);
    void enabledUpdated(bool value);
    void maximumUpdated(double value);
    void labelUpdated(QString value);
    void unitUpdated(QString value);

private:
    // The field is set before the signal goes out, so a slot that calls the getter sees the new
    // value. `T` must match the signal's parameter exactly, which is why the text signals take
    // QString by value.
    template <class T>
    void Change(T& field, const T& value, void (TSliderParams::*updated)(T)) {
        if (field == value) return;
        field = value;
        emit(this->*updated)(value);
    }

    double m_value = 0;
    bool m_enabled = true;
    double m_maximum = 1;
    QString m_label;
    QString m_unit;
};
