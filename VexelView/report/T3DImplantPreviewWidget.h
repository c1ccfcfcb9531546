#pragma once

#include <QImage>
#include <QWidget>
#include <memory>

class TImplant;
class TMainForm;
class TPresenterWindow3D;
class xSleeveAnnotation;

/// One implant alone in 3-D, seen from the side, with its prosthetic parts and the sleeve with its measures. It shows a
/// copy: the plan is never touched.
class T3DImplantPreviewWidget : public QWidget {
    Q_OBJECT

public:
    explicit T3DImplantPreviewWidget(const TMainForm& form, QWidget* parent = nullptr, Qt::WindowFlags flags = {});
    ~T3DImplantPreviewWidget() override;

    /// Null changes nothing.
    void SetPreviewImplant(const TImplant* implant);
    TImplant* getPreviewImplant() const;
    TPresenterWindow3D* getPresenterWindow() const { return m_window; }
    /// Of a preview that is in no window.
    QImage CaptureImage(QSize size);

private:
    struct Host;
    std::unique_ptr<Host> m_host;
    TPresenterWindow3D* m_window;
    std::unique_ptr<xSleeveAnnotation> m_measures;
};
