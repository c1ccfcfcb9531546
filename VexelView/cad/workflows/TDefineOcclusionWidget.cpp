/*
 * Lets the user pair a lower jaw scan with an upper one and see both together before he confirms.
 * FindScans picks the candidates from the document, Ask runs the dialog on them, and GetChosen
 * turns the current items of the two lists into pointers for the preview, for the check on accept
 * and for the result. The dialog only points to the scans and needs at least two of them.
 */
#include "VexelView/cad/workflows/TDefineOcclusionWidget.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

static bool IsOneOf(const xMeshLabel& scan, std::initializer_list<int> types) {
    return std::ranges::count(types, static_cast<int>(scan.GetType())) > 0;
}

// The types that count as lower jaw. FindScans lets in four more, and whatever isn't lower here is
// offered as upper.
static bool IsLower(const xMeshLabel& scan) {
    return IsOneOf(scan, {0, 47, 157, 168});
}

std::vector<xMeshLabel*> TDefineOcclusionWidget::FindScans(const xDocument& document) {
    std::vector<xMeshLabel*> scans;
    for (xVisualObject* const object : document.GetUnarrangedVisualObjects())
        if (auto* const scan = dynamic_cast<xMeshLabel*>(object);
            scan && (IsLower(*scan) || IsOneOf(*scan, {1, 48, 156, 167})))
            scans.push_back(scan);
    return scans;
}

TDefineOcclusionWidget::TDefineOcclusionWidget(const std::vector<xMeshLabel*>& scans, QWidget* parent)
    : QDialog(parent), m_scans(scans) {
    setObjectName("DefineOcclusionWidget");
    setWindowTitle(tr("Define Occlusion"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    const auto add = [&](const char* name, const QString& text, bool lower) {
        auto* const jaw = new QVBoxLayout;
        row->addLayout(jaw, 1);
        page::Text(jaw, (QByteArray("lbl_") + name).constData(), text);
        auto* const list = Named(new QComboBox, name);
        jaw->addWidget(list);
        // A jaw of which there are no scans is shown by one of the other kind.
        const bool any = std::ranges::none_of(scans, [=](const xMeshLabel* scan) { return IsLower(*scan) == lower; });
        for (std::size_t i = 0; i < scans.size(); ++i)
            if (any || IsLower(*scans[i]) == lower) list->addItem(scans[i]->GetDisplayText(), static_cast<int>(i));
        // With two lower scans A and B, the lower list starts on A and the upper list, which then
        // holds both, on B, so the first pair isn't one scan twice.
        if (any) list->setCurrentIndex(1);
        return list;
    };
    m_lower = add("cmbModel", tr("Lower Jaw"), true);
    m_upper = add("cmbModelAntagonist", tr("Upper Jaw"), false);
    column->addWidget(m_preview = new ObjectsPreview(this), 1);
    column->addLayout(AnswerButtons(*this));
    const auto show = [this] {
        const auto [lower, upper] = GetChosen();
        m_preview->Show({lower, upper});
    };
    for (QComboBox* const list : {m_lower, m_upper})
        connect(list, qOverload<int>(&QComboBox::currentIndexChanged), this, show);
    resize(adjustSz({800, 480}));
    // Calls the lambda above, not QWidget::show: the lists were filled before their signals were
    // connected, so the first pair has to be drawn here.
    show();
}

// An item's data is its place in m_scans, not its row: with an upper scan first and two lower ones
// after it, rows 0 and 1 of the lower list stand for 1 and 2.
TDefineOcclusionWidget::Jaws TDefineOcclusionWidget::GetChosen() const {
    return {m_scans[m_lower->currentData().toInt()], m_scans[m_upper->currentData().toInt()]};
}

// One scan can stand in both lists, so choosing it twice is refused here and the dialog stays
// open.
void TDefineOcclusionWidget::accept() {
    if (const auto [lower, upper] = GetChosen(); lower != upper) return QDialog::accept();
    xError::ShowError(tr("Selected lower and upper jaws are the same!"), tr("Error"), false, this);
}

TDefineOcclusionWidget::Jaws TDefineOcclusionWidget::Ask(const std::vector<xMeshLabel*>& scans, QWidget* parent) {
    TDefineOcclusionWidget dialog(scans, parent);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    return dialog.exec() == Accepted ? dialog.GetChosen() : Jaws();
}
