/*
 * Reads the files marked in a file dialog in the background and shows them as objects. Each change
 * of the marks asks m_reader for a new reading, which works on copies of the file names and of the
 * reading function. Its result goes to a second lambda, which makes the labels and hands them to
 * Show.
 */
#include "VexelView/cad/workflows/MarkedPreview.h"

#include <QFileDialog>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelView/cad/workflows/EmbeddedBrowser.h"

MarkedPreview::MarkedPreview(const QFileDialog& browser, Read read, Make make, QWidget* parent)
    : ObjectsPreview(parent), m_read(std::move(read)), m_make(std::move(make)) {
    connect(
        &browser, &QFileDialog::currentChanged, this, [this, &browser] { ShowMarked(MarkedFiles(browser)); },
        Qt::QueuedConnection);
}

MarkedPreview::~MarkedPreview() {
    // Drops the reading while the members that its result would use still exist.
    m_reader.Drop();
}

void MarkedPreview::ShowMarked(const QStringList& files) {
    using All = std::vector<std::pair<QString, xFileUtils::ImportedMesh>>;
    m_reader.Ask(
        [files, read = m_read](Job& job) {
            All all;
            for (const QString& file : files) {
                if (job.IsCancelled()) break;
                if (auto one = read(file, job); one && one->content.mesh) all.emplace_back(file, std::move(*one));
            }
            return all;
        },
        [this](const All& all) {
            std::vector<std::shared_ptr<xMeshLabel>> shown;
            std::vector<const xVisualObject*> objects;
            for (const auto& [file, one] : all) {
                shown.push_back(m_make(one, file));
                objects.push_back(shown.back().get());
            }
            Show(objects);
            // Only now may the former labels go: until Show has received the new ones, the base
            // may still point to them.
            m_shown = std::move(shown);
        });
}
