/*
 * Declares the dialog that edits cross-sections and the set of parameters that its left side
 * shows. The dialog holds a list of sections and a working copy of the one on screen, and the
 * caller reads the result from GetSection or GetSections after it was accepted. The parameters
 * have to live as long as the widget that displays them, so the destructor takes part in the order
 * of clean-up.
 */
#pragma once

#include <QDialog>

#include "VexelCAD/tools/bars/BarSections.h"
#include "VexelCAD/tools/params/declare.h"

class CrossSectionCanvas;
class QToolButton;

// The macros make the members that the dialog uses, such as MinorDiameter.Value,
// MoveUp.InvokeCallback and SetMoveUpEnable, so renaming an entry here renames those too.
class xCrossSectionParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, MinorDiameter, QObject::tr("Minor Diameter"), "mm", 3, 0.1f, 10, 0.1f, 0)
    PARAM_NUMBER(float, MajorDiameter, QObject::tr("Major Diameter"), "mm", 5, 0.5f, 10, 0.1f, 1)
    PARAM_NUMBER(float, Step, QObject::tr("Move"), "mm", 0.1f, 0, 99.99f, 0.01f, 2)
    PARAM_BUTTON(MoveUp, QObject::tr("Occlusal"), 3)
    PARAM_BUTTON(MoveDown, QObject::tr("Apical"), 3)
    PARAM_BUTTON(MoveLeft, QObject::tr("Palatal"), 4)
    PARAM_BUTTON(MoveRight, QObject::tr("Vestibular"), 4)
    PARAM_BUTTON(MoveCustom, QObject::tr("Custom"), 4)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 1, -360, 360, 1, 5)
    PARAM_BUTTON(Rotate, QObject::tr("Rotate"), 6)
    PARAM_BUTTON(MirrorHorizontal, QObject::tr("Mirror Horizontal"), 7)
    PARAM_BUTTON(MirrorVertical, QObject::tr("Mirror Vertical"), 7)
    PARAM_NUMBER(float, Distance, QObject::tr("Offset"), "mm", 0.1f, -99.99f, 99.99f, 0.01f, 8)
    PARAM_BUTTON(Offset, QObject::tr("Apply Offset"), 9)
};

/// Lets the user shape a cross-section, or draw one. It closes only with a closed outline. Through those of a bar he
/// steps from point to point.
class TEditCrossSectionWidget : public QDialog {
    Q_OBJECT
public:
    TEditCrossSectionWidget(const xParametricCrossSection& section, QWidget* parent);
    TEditCrossSectionWidget(std::vector<xParametricCrossSection> sections, std::size_t first, QWidget* parent,
                            BarSections::FindBeside beside = {});
    ~TEditCrossSectionWidget() override;
    const xParametricCrossSection& GetSection() const { return m_section; }
    // Stepping writes to this list as well, so after a cancel it may hold some of the edits.
    const std::vector<xParametricCrossSection>& GetSections() const { return m_sections; }

    /// Under a name that the user gives.
    static void SaveToLibrary(xParametricCrossSection section, QWidget* parent);

    // Refuses, with a message, while any of the sections doesn't make a piece.
    void accept() override;

private:
    void AddSteps(class QVBoxLayout& column);
    void StepTo(std::size_t section);
    void AddShapes(class QVBoxLayout& column);
    void AddDrawing(class QVBoxLayout& column);
    /// It stays on the side of the jaw that it is for.
    void Take(xParametricCrossSection section);
    void Show();
    void BindChanges();
    void LoadFromFile();

    const BarSections::FindBeside m_beside;
    // Never empty. The entry at m_at may be older than m_section until the next step or accept.
    std::vector<xParametricCrossSection> m_sections;
    std::size_t m_at;
    xParametricCrossSection m_section;
    // Set while accept runs for "Apply To All".
    bool m_isForAll = false;
    xCrossSectionParams m_params;
    // Indexed by the numeric value of the shape.
    std::vector<QToolButton*> m_shapes;
    QWidget *m_controls, *m_drawing;
    // These and m_step stay null when there is only one section.
    QToolButton *m_previous = nullptr, *m_next = nullptr;
    class QLabel* m_step = nullptr;
    QToolButton *m_polyline, *m_arc, *m_removeLast, *m_clear;
    CrossSectionCanvas* m_canvas;
};
