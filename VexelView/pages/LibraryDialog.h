#pragma once

#include <QDialog>

class TItem3DCollection;
class TSTLLibraryWizard;

/// The asset library over the lower part of the planning window. The slices above it show at once what is chosen.
class LibraryDialog : public QDialog {
    Q_OBJECT

public:
    LibraryDialog(TItem3DCollection& items, QWidget* window);
    TSTLLibraryWizard& Library() const { return *m_library; }
    void OpenBelowViews();

    void reject() override;

private:
    TSTLLibraryWizard* m_library;
};
