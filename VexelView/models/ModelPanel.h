#pragma once

#include <QWidget>
#include <functional>
#include <memory>

#include "VexelCAD/library/models/xModelBuilder.h"

class TModelCreateWidgetParams;

/// The settings of a printable model. They are remembered from one model to the next.
class ModelPanel : public QWidget {
public:
    explicit ModelPanel(QWidget* parent = nullptr);
    ~ModelPanel() override;

    void SetSurfaces(const std::vector<QString>& names, int selected);
    int Surface() const;  ///< the place of the chosen one
    void SetText(const QString& text);
    QString Text() const;  ///< for the front of the base
    /// Without directions.
    xModelBuilder::ModelShape Shape() const;

    std::function<void()> ToleranceChanged;  ///< of analogs, which all of the program shares
    std::function<void()> DirectionFromView, ResetDirection;

private:
    std::unique_ptr<TModelCreateWidgetParams> m_params;
    QWidget* m_controls;
};
