#include "VexelView/cad/workflows/OrderButton.h"

#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/cloud/ProductionOrders.h"

void AddOrderButton(QBoxLayout* column, const QString& text, TMainForm& form) {
    const ProductionOrders& orders = ProductionOrders::installed();
    if (!orders.begin || !orders.user()) return;
    const auto order = [&form, &orders] {
        if (form.SaveProjectFile(form.ProjectName()) && orders.begin)
            orders.begin(form.ProjectFolder(), form.ProjectName());
    };
    QObject::connect(page::Button(column, "btnProjectZazadaz", text), &QToolButton::clicked, &form, order,
                     Qt::QueuedConnection);
}
