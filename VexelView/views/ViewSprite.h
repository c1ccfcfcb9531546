#pragma once

#include <vtkSmartPointer.h>

class QColor;
class QFont;
class QImage;
class QString;
class vtkActor2D;
class vtkImageData;
class vtkPoints;

/// A picture that lies flat on a view, pixel for pixel, such as a label or a handle.
class ViewSprite {
public:
    ViewSprite();
    ~ViewSprite();
    ViewSprite(const ViewSprite&) = delete;
    ViewSprite& operator=(const ViewSprite&) = delete;

    /// The prop to add to a view.
    vtkActor2D* Actor() const;

    void SetImage(const QImage& image);
    /// One or more lines with a dark rim, readable on bone and on air. Costs nothing while nothing changes.
    void SetText(const QString& text, const QFont& font, const QColor& color);
    int Width() const { return m_width; }
    int Height() const { return m_height; }

    /// Lower left corner, in device pixels of the view.
    void SetPosition(double x, double y);
    void SetVisible(bool visible);

private:
    struct Text;

    vtkSmartPointer<vtkActor2D> m_actor;
    vtkSmartPointer<vtkImageData> m_image;
    vtkSmartPointer<vtkPoints> m_corners;
    std::unique_ptr<Text> m_text;
    int m_width = 0, m_height = 0;
    double m_x = 0, m_y = 0;
};

/// The type on the views: Roboto, in device pixels of the design.
QFont ViewFont(int pixels, bool bold = false);
