#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"

#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include <QComboBox>
#include <QLabel>
#include <QPixmap>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

TTeethReplaceWidget::TTeethReplaceWidget(const std::vector<int>& teeth, bool single, QWidget* parent,
                                         const QString& library)
    : QDialog(parent), m_database(xTeethDatabase::Folders()) {
    if (!teeth.empty() &&
        std::ranges::all_of(teeth, [&](int tooth) { return teeth::IsUpper(tooth) == teeth::IsUpper(teeth.front()); }))
        m_jaw = teeth::IsUpper(teeth.front());
    setObjectName("TeethReplaceWidget");
    setWindowTitle(single ? tr("Tooth Replace") : tr("Teeth Replace"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(16);
    column->addLayout(row, 1);
    auto* const choices = new QVBoxLayout;
    row->addLayout(choices);
    page::Text(choices, "lblTeethLibrary", tr("Teeth Library"));
    choices->addWidget(cmbTeethLibrary = Named(new QComboBox, "cmbTeethLibrary"));
    FindLibraries(library);
    if (ManageLibraries)
        connect(
            page::Button(choices, "btnManageDownloads", tr("Manage Libraries")), &QToolButton::clicked, this,
            [this] {
                const QString before = cmbTeethLibrary->currentData().toString();
                const QString chosen = ManageLibraries(before, this);
                FindLibraries(chosen.isEmpty() ? before : chosen);
                ShowLibrary();
            },
            Qt::QueuedConnection);
    if (!single) {
        choices->addWidget(selectTeethWidget = new TSelectTeethWidget(false, this));
        selectTeethWidget->setObjectName("selectTeethWidget");
        selectTeethWidget->SetSelection(teeth);
        if (m_jaw)
            selectTeethWidget->SetMaxillaMandibleOnly(*m_jaw);
        else
            selectTeethWidget->showCrossHair();
    }
    choices->addStretch();
    row->addWidget(m_picture = Named(new QLabel, "lblPreview"), 1);
    m_picture->setFixedSize(adjustSz({560, 420}));
    column->addLayout(AnswerButtons(*this));
    connect(cmbTeethLibrary, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { ShowLibrary(); });
    ShowLibrary();
}

void TTeethReplaceWidget::FindLibraries(const QString& first) {
    const QSignalBlocker quiet(cmbTeethLibrary);
    m_database = xTeethDatabase(xTeethDatabase::Folders());
    cmbTeethLibrary->clear();
    for (const xTeethLibrary& library : m_database.GetTeethLibraries())
        cmbTeethLibrary->addItem(library.name, library.guid);
    const xTeethLibrary* const known = m_database.GetTeethLibrary(first, false);
    if (const xTeethLibrary* const shown = known ? known : m_database.GetUsualLibrary())
        cmbTeethLibrary->setCurrentIndex(cmbTeethLibrary->findData(shown->guid));
}

/// From the front, a little from above.
void TTeethReplaceWidget::ShowLibrary() const {
    const xTeethLibrary* const library = m_database.GetTeethLibrary(cmbTeethLibrary->currentData().toString(), false);
    if (!library) return m_picture->setText(tr("Library is empty."));
    if (selectTeethWidget) {
        std::vector<int> numbers;
        for (const xTeethLibrary::Tooth& tooth : library->teeth) numbers.push_back(tooth.number);
        selectTeethWidget->SetSelectable(numbers);
    }
    std::vector<xPolyDataPtr> bodies(library->teeth.size());
    ml::alg::parallel_for(
        static_cast<long>(bodies.size()),
        [&](long i) {
            const auto& [number, pose, shape] = library->teeth[i];
            if (m_jaw && teeth::IsUpper(number) != *m_jaw) return;
            if (const auto tooth = xTeethDatabase::FindTooth(library->guid, number))
                bodies[i] = teeth::PlacedTooth((*tooth)->pontic.get(), pose);
        },
        1);
    std::vector<vtkSmartPointer<vtkActor>> actors;
    for (const xPolyDataPtr& body : bodies) {
        if (!body) continue;
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(body.get());
        const auto actor = actors.emplace_back(vtkSmartPointer<vtkActor>::New());
        actor->SetMapper(mapper);
        actor->GetProperty()->SetColor(0.93, 0.89, 0.8);
        actor->GetProperty()->SetSpecular(0.2);
    }
    const TCameraParams camera{.direction = {0, 0.96, -0.28}, .viewUp = {0, 0, 1}};
    m_picture->setPixmap(QPixmap::fromImage(
        RenderPicture(actors, camera, m_picture->width(), m_picture->height(), QColor(0x11, 0x16, 0x20))));
}

std::optional<TTeethReplaceWidget::Choice> TTeethReplaceWidget::Ask(const std::vector<int>& teeth, bool single,
                                                                    QWidget* parent, const QString& library) {
    TTeethReplaceWidget dialog(teeth, single, parent, library);
    if (dialog.exec() != Accepted || dialog.cmbTeethLibrary->currentIndex() < 0) return {};
    const QComboBox& libraries = *dialog.cmbTeethLibrary;
    return Choice{libraries.currentData().toString(), libraries.currentText(),
                  single ? teeth : dialog.selectTeethWidget->GetSelection()};
}
