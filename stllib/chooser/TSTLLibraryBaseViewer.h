#pragma once

#include <QPointer>
#include <QWidget>
#include <memory>

#include "stllib/chooser/ImplantChoice.h"
#include "stllib/query/ImplantSearch.h"

class QTimer;
class STLLibraryManager;

namespace stllib {
class STLLibraryCollection;
class LibraryList;
class PartCard;
struct LibraryForm;
}  // namespace stllib

/// The panel in which the user picks an implant with all that goes with it. Each list follows from the one before it;
/// the search narrows them down.
class TSTLLibraryBaseViewer : public QWidget {
    Q_OBJECT

public:
    explicit TSTLLibraryBaseViewer(STLLibraryManager* manager, QWidget* parent = nullptr);
    ~TSTLLibraryBaseViewer() override;

    /// None while no implant is chosen.
    std::optional<stllib::ImplantChoice> choice() const;

    /// False when the library has no such implant; what was found of the rest is chosen.
    bool select(const stllib::ChoiceNames& names);
    bool selectImplantFromString(const QString& manufacturer, const QString& model, const QString& size);
    bool selectAbutmentFromString(const QString& manufacturer, const QString& model, const QString& size);
    bool selectSleeveFromString(const QString& reference);
    void selectFirst();
    /// Until the user chooses.
    void selectNothing();

    /// On: scan abutments, secondary parts and analogs in place of sleeves.
    void changeLibraryState(bool cadcam);
    std::shared_ptr<stllib::STLLibraryCollection> getLibraryCollection() const { return m_library; }
    stllib::STLLibraryFilter GetCachedManufacturerFilter() const;
    /// From a ZIP archive or a catalogue file; tells the user what was left out.
    bool importLocalLibraryFromPath(const QString& path, QString* error);

    stllib::LibraryForm& ui() { return *m_ui; }

signals:
    void choiceChanged();
    void applied();
    void cancelled();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Connect();
    void loadSTLLibrary();
    void reloadSTLLibrary();
    void ApplySearch(const QString& text);
    void FillManufacturers();

    // Each fills what follows from the current entry of its list.
    void manufacturerItemChanged();
    void implantModelItemChanged();
    void implantSizeItemChanged();
    void abutmentManufacturerItemChanged();
    void abutmentModelItemChanged();
    void abutmentSizeItemChanged();
    void sleeveManufacturerChanged();
    void populateSleevesWidgets();
    void populateModelWidget();
    void populateScanAbutmentWidget();
    void SelectDefaultSleeve();
    void SelectDefaultModel();

    /// Shows the choice in words and pictures once no more changes come.
    void Changed();
    void ShowChoice();
    template <class Part>
    void ShowPart(stllib::PartCard& card, const std::optional<Part>& part);

    void AskForImport();
    void AskWhatToFetch();
    void AskToDelete(const QPoint& at);

    STLLibraryManager* m_manager;
    std::unique_ptr<stllib::LibraryForm> m_ui;
    std::shared_ptr<stllib::STLLibraryCollection> m_library;
    std::unique_ptr<stllib::ImplantSearch> m_search;
    std::optional<stllib::ImplantSearch::Found> m_found;
    std::optional<stllib::STLImplant> m_implant;  ///< with its references
    QTimer* m_showSoon;
};
