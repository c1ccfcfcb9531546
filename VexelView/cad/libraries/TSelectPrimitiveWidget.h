/*
 * Declares the sizes of simple bodies as editable parameters, and the dialog in which the user
 * picks a body and sets them. The numbers live in a parameter object that the dialog owns, and
 * VisitAll pairs each with its name in files, its setter and its switch, so one list can serve for
 * loading, saving and showing. The cross-section is held beside that object and isn't reached by
 * VisitAll.
 */
#pragma once

#include <QDialog>
#include <optional>

#include "VexelCAD/catalogues/GeometricPrimitive.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class CataloguePreview;
class QComboBox;

// Sides is a float like the lengths, though 3, 100 and 1 are whole, so code that needs a count has
// to convert it.
class xGeometricPrimitivesParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Radius, tr("Radius"), "mm", 5, 0.1f, 100, 0.01f, 0)
    PARAM_NUMBER(float, InnerRadius, tr("Inner Radius"), "mm", 2.5f, 0.1f, 100, 0.01f, 1)
    PARAM_NUMBER(float, OuterRadius, tr("Outer Radius"), "mm", 5, 0.1f, 100, 0.01f, 2)
    PARAM_NUMBER(float, TopRadius, tr("Top Radius"), "mm", 2.5f, 0.1f, 100, 0.01f, 3)
    PARAM_NUMBER(float, BottomRadius, tr("Bottom Radius"), "mm", 5, 0.1f, 100, 0.01f, 4)
    PARAM_NUMBER(float, Width, tr("Width"), "mm", 5, 0.1f, 200, 0.01f, 5)
    PARAM_NUMBER(float, Height, tr("Height"), "mm", 10, 0.1f, 200, 0.01f, 6)
    PARAM_NUMBER(float, Offset, tr("Offset"), "mm", 0, 0, 100, 0.01f, 7)
    PARAM_NUMBER(float, Sides, tr("Sides"), "", 100, 3, 100, 1, 7)
    PARAM_NUMBER(float, SizeX, tr("Size X"), "mm", 5, 0.1f, 200, 0.01f, 8)
    PARAM_NUMBER(float, SizeY, tr("Size Y"), "mm", 5, 0.1f, 200, 0.01f, 9)
    PARAM_NUMBER(float, SizeZ, tr("Size Z"), "mm", 5, 0.1f, 200, 0.01f, 10)
    PARAM_BUTTON(EditCrossSection, tr("Edit Cross-Section"), 11)

public:
    /// Calls visit(name in files, element, its setter, its switch) for each.
    void VisitAll(auto&& visit) {
        using P = xGeometricPrimitivesParams;
        // Changing one of these texts cuts the link to values saved under it. A number added above
        // needs a line here too; EditCrossSection has none, being a button without a value.
        visit("Radius", Radius, &P::SetRadiusEmit, &P::SetRadiusVisible);
        visit("Inner_Radius", InnerRadius, &P::SetInnerRadiusEmit, &P::SetInnerRadiusVisible);
        visit("Outer_Radius", OuterRadius, &P::SetOuterRadiusEmit, &P::SetOuterRadiusVisible);
        visit("Top_Radius", TopRadius, &P::SetTopRadiusEmit, &P::SetTopRadiusVisible);
        visit("Bottom_Radius", BottomRadius, &P::SetBottomRadiusEmit, &P::SetBottomRadiusVisible);
        visit("Width", Width, &P::SetWidthEmit, &P::SetWidthVisible);
        visit("Height", Height, &P::SetHeightEmit, &P::SetHeightVisible);
        visit("Offset", Offset, &P::SetOffsetEmit, &P::SetOffsetVisible);
        visit("Sides", Sides, &P::SetSidesEmit, &P::SetSidesVisible);
        visit("Size_X", SizeX, &P::SetSizeXEmit, &P::SetSizeXVisible);
        visit("Size_Y", SizeY, &P::SetSizeYEmit, &P::SetSizeYVisible);
        visit("Size_Z", SizeZ, &P::SetSizeZEmit, &P::SetSizeZVisible);
    }
};

/// Lets the user choose a simple body and its sizes, which are remembered, and keep it in a library.
class TSelectPrimitiveWidget : public QDialog, public qv::enable_dispatch_t {
    Q_OBJECT
public:
    explicit TSelectPrimitiveWidget(QWidget* parent);
    // Members are destroyed before QWidget deletes its children, so this body is the last place
    // where m_controls can go while m_params is still there to be read.
    ~TSelectPrimitiveWidget() override;
    QString GetName() const;
    /// Null when its sizes don't make one.
    xPolyDataPtr GetMesh();

private:
    GeometricPrimitive Get();
    void Show();
    void SaveToLibrary();
    void LoadFromLibrary();

    xGeometricPrimitivesParams m_params;
    xParametricCrossSection m_section;
    QComboBox* m_types;
    QWidget* m_controls;  ///< reads the parameters as long as it lives
    CataloguePreview* m_preview;
};
