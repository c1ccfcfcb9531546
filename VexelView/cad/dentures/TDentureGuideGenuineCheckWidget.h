#pragma once

#include <QDialog>
#include <vector>

class QComboBox;

/// Asks which of the maker's teeth an imported denture was set up with, by the codes of their shapes.
class TDentureGuideGenuineCheckWidget : public QDialog {
    Q_OBJECT
public:
    /// The library's GUID; empty when the user skips it, or when none of them is installed.
    static QString Ask(QWidget* parent);

private:
    struct Library {
        QString guid;
        QStringList codes;  ///< the series, and those of the upper front, the lower front and the posteriors
    };
    static std::vector<Library> FindLibraries();

    TDentureGuideGenuineCheckWidget(std::vector<Library> libraries, QWidget* parent);
    /// What goes with the codes that are chosen before it.
    void Fill(std::size_t code);
    bool Fits(const Library& library, std::size_t codes) const;

    const std::vector<Library> m_libraries;
    std::vector<QComboBox*> m_codes;
};
