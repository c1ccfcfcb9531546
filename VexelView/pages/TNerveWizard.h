#pragma once

#include <QPixmap>
#include <map>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "ai/head/TissueMap.h"

class CtFinder;
class QLabel;
class QLineEdit;
class QListWidget;
class QToolButton;
class TDoubleSpinboxSlider;
class TMainForm;

/// Marks the canals of the lower jaw: one button a side, then clicks along the canal in any view.
class TNerveWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TNerveWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override { UpdateNerveList(); }
    void onUpdate() override { UpdateNerveList(); }

    void FinishDrawing();

private:
    TItem3DCollection& Items() const;
    TNerve* Selected() const;
    TNerve* Nerve(TObjectType side) const;
    void Prepare(TNerve& nerve, TObjectType side) const;
    /// Draws the nerve of a side, or a further object; `known` goes on with that one.
    void Draw(TObjectType side, TNerve* known = nullptr);
    void ShowCanal(TObjectType side);
    void AutomaticDetection();
    void ProposeNerve(TObjectType side, const ai::Line& line);
    void Confirm();
    void ResetNerve();
    void DeleteLastPoint();
    void SetDiameter(double mm);
    void SetColour();
    void UpdateNerveList();
    void ShowNerve(const TNerve* nerve);
    QPixmap Picture(const TNerve& nerve);

    TMainForm& m_form;
    CtFinder* m_detect;
    QLabel* m_proposed;
    QToolButton *btnAddRightNerve, *btnAddLeftNerve, *btnAddCustomObject;
    QListWidget* listWidgetNerve;
    QWidget* nervePropertiesFrm;
    QLineEdit* lineedit_nerve_name;
    QLabel* labelNerveLenght;
    TDoubleSpinboxSlider* spinBoxDiameter;
    QToolButton *widgetColor, *btnDeletePoint, *btnFinishDrawing, *btnNerveDelete;
    bool m_filling = false;
    std::map<const TNerve*, std::pair<ItemMeshPtr, QPixmap>> m_pictures;
};
