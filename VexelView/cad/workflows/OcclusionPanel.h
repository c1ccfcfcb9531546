#pragma once

#include <functional>

#include <QWidget>

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/workflows/TDefineOcclusionWidget.h"

class TJawCutParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, 0, 2, 0.01f, 0)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 1)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 2)
};

/// Both jaws give way where they pass through each other. Their contacts are shown meanwhile.
class OcclusionCutPanel : public QWidget {
public:
    OcclusionCutPanel(const TDefineOcclusionWidget::Jaws& jaws, QWidget* parent);
    ~OcclusionCutPanel() override;

private:
    void Cut();

    const int m_lower, m_upper;  ///< their numbers
    TJawCutParams m_params;
    QWidget* m_controls;
};

/// The lower jaw is moved until they don't.
class OcclusionCollisionPanel : public QWidget {
public:
    /// `ended`: the jaw was moved, or the user left the tool.
    OcclusionCollisionPanel(const TDefineOcclusionWidget::Jaws& jaws, std::function<void()> ended, QWidget* parent);
    ~OcclusionCollisionPanel() override;
};
