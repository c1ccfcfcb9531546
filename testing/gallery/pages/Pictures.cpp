#include <QCoreApplication>
#include <QFile>
#include <QGridLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/gallery/Gallery.h"

/// Every line of the icon table.
GALLERY_PAGE(Pictures) {
    auto* const grid = new QGridLayout;
    grid->setSpacing(6);
    column->addLayout(grid);
    QFile table(QCoreApplication::applicationDirPath() + "/../Resources/icons.txt");
    table.open(QIODevice::ReadOnly);
    int cell = 0;
    while (!table.atEnd()) {
        const QString name = QString::fromUtf8(table.readLine()).section(' ', 0, 0).trimmed();
        if (name.isEmpty() || name == "#" || IconSize(name).width() > 64) continue;
        auto* const picture = new QLabel;
        picture->setPixmap(IconPixmap(name, {32, 32}, getRGBFromString(colorScheme->TextColor)));
        auto* const caption = new QLabel(name.left(13));
        caption->setStyleSheet("font-size: 9px;");
        grid->addWidget(picture, cell / 20 * 2, cell % 20, Qt::AlignCenter);
        grid->addWidget(caption, cell / 20 * 2 + 1, cell % 20, Qt::AlignCenter);
        ++cell;
    }
}
