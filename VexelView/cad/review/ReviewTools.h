#pragma once

#include <QFrame>

class TClippingPlanesWidget;
class TSectionalViewWidget;
class xViewLayout;

/// The buttons at the left edge of the space view that show sections through the objects, and cut them open. Made while
/// the CAD module is loaded, and gone before it is unloaded.
class ReviewTools : public QFrame {
    Q_OBJECT
public:
    explicit ReviewTools(xViewLayout& views);
    ~ReviewTools() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Place();

    QWidget* m_tool;  ///< the panel of a tool, which may reach down to here
    TSectionalViewWidget* m_section;
    TClippingPlanesWidget* m_clipping;
};

/// How panels over the views look.
void StyleReviewFrame(QFrame& frame, const char* name);
