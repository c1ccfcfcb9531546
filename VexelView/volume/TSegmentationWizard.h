#pragma once

#include <functional>

#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QBoxLayout;
class QLabel;
class QSlider;
class QToolButton;
class TSurface;
class TMainForm;

/// The page that makes surfaces of what is denser than a threshold: of the bone or a scanned prosthesis, and of the
/// markers in it. Both thresholds show in the slices and in 3-D while they are chosen.
class TSegmentationWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TSegmentationWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onHide() override;
    void onUpdate() override;

    /// Opens a new surface for whoever mends it: thresholds leave noise. Set by who has the tools.
    std::function<void(TSurface& made)> Edit;

private:
    struct Surface {
        const char* Setting;  ///< of its threshold
        int Standard;
        QString Suffix;  ///< of its name
        QSlider* Slider = nullptr;
        QLabel* Value = nullptr;
        QToolButton *Eye = nullptr, *Delete = nullptr;
    };
    void Add(Surface& surface, const QString& title, const char* slider, const char* eye, const char* generate,
             const char* remove, QBoxLayout* column);
    QString NameOf(const Surface& surface) const;
    TSurface* Find(const Surface& surface) const;
    void SurfaceThresholdChange(Surface& surface, int threshold);
    /// In the slices and in 3-D.
    void ShowThreshold(int threshold);
    void GenerateSurface(Surface& surface);

    TMainForm& m_form;
    std::vector<TVolumeOptionsPoint> m_look;  ///< of the volume before
    Surface m_markers{"ReferencePoints", 1500, "_Markers"}, m_prosthesis{"Bones", 1000, {}};
};
