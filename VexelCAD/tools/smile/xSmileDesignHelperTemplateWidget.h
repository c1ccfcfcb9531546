#pragma once

#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xSmileDesignHelperTemplateParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help, QObject::tr("Help"), 0)
    PARAM_LABEL(HelperTemplate, QObject::tr("CTRL + LMB duplicate primitive"), 1)
    PARAM_LABEL(HelperTemplate1, QObject::tr("SHIFT + LMB remove primitive"), 2)
    PARAM_LABEL(HelperTemplate2, QObject::tr("CTRL + LMB rotate green grid"), 3)
    PARAM_LABEL(HelperTemplate3, QObject::tr("SHIFT + LMB scale green grid"), 4)
};

/// Moves the guides over a photograph, in its own view. Who starts it draws them.
class xSmileDesignHelperTemplateWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{154};
    using Guides = std::vector<xSmileDesignHelperPrimitive>;

    explicit xSmileDesignHelperTemplateWidget(xMeshLabel* picture);

    void SetGuides(const Guides& guides) { m_guides = guides; }
    std::function<void(const Guides&, int hovered)> Changed;       ///< with every move of the mouse
    std::function<void(const QString& what, const Guides&)> Keep;  ///< once the mouse has let go

    QString GetLabel() const override { return {}; }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Under {
        int guide = -1;
        int point = -1;  ///< of a curve
        bool operator==(const Under&) const = default;
    };
    Under Find(int x, int y, const xViewWidget& view) const;
    void Tell() const;

    xSmileDesignHelperTemplateParams m_params;
    Guides m_guides, m_before;
    Under m_under;
    bool m_drags = false;
    ml::vec3f m_pressed, m_at;
};

/// Lets the input mode make the tools of this module.
void RegisterSmileTools();
