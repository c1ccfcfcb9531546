#pragma once

#include <QDialog>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "foundation/Result.h"

class CataloguePreview;
class QCheckBox;
class QLabel;
class QLineEdit;
class TSelectTeethWidget;
class xPolyData;

/// Makes a library of bodies of teeth. Their names tell which teeth they are, and the user corrects it on the chart.
class TAddTeethLibraryWidget : public QDialog {
    Q_OBJECT
public:
    struct Body {
        QString name;
        std::shared_ptr<xPolyData> mesh;
    };
    using Teeth = std::map<int, std::shared_ptr<xPolyData>>;
    /// After a failure the dialog stays open.
    using Keep = std::function<Status(const QString& name, bool prefabricated, const Teeth& teeth)>;
    TAddTeethLibraryWidget(std::vector<Body> bodies, Keep keep, QWidget* parent);
    void accept() override;

private:
    void ChooseBody(int tooth);
    /// `active` stands out.
    void Show(int active);

    std::vector<Body> m_bodies;  ///< by name
    Keep m_keep;
    std::map<int, std::size_t> m_assigned;
    QLineEdit* m_name;
    QCheckBox* m_prefabricated;
    QLabel* m_others;
    TSelectTeethWidget* m_teeth;
    CataloguePreview* m_preview;
};
