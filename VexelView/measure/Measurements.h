#pragma once

#include "VexelView/measure/TItem2D.h"

/// The length between two points, with the densities along it as a graph when the user wants them.
class TDistance : public TItem2D {
    Q_OBJECT

public:
    explicit TDistance(PlannerHost& host) : TItem2D(host, _DISTANCE_OBJECT, 2) {}

    MmLength Length(const std::vector<VolumePoint>& points) const;
    QString TextFor(const std::vector<VolumePoint>& points) const override;
    bool IsGraphShown() const { return m_graph; }
    void ShowGraph(bool on) { m_graph = on; }

    void UpdateStatusInfo(Object3DMode mode) override;
    QList<ContextCommand> SetupPopup(IxPlannerView* view) const override;
    PopupResult popupTriggered(const QString& command) override;

private:
    bool m_graph = false;
};

/// The angle at the second of three points.
class TAngle : public TItem2D {
    Q_OBJECT

public:
    explicit TAngle(PlannerHost& host) : TItem2D(host, _ANGLE_OBJECT, 3) {}

    static double Degrees(const std::vector<VolumePoint>& points);
    QString TextFor(const std::vector<VolumePoint>& points) const override;
    void UpdateStatusInfo(Object3DMode mode) override;
};

/// A text with an arrow to what it is about.
class TAnnotations : public TItem2D {
    Q_OBJECT

public:
    explicit TAnnotations(PlannerHost& host) : TItem2D(host, _ANNOTATION_OBJECT, 2) {}

    /// Also names the note, and its bookmark, after the first words.
    void SetAnnotation(const QString& text);
    /// Two words at most, fit for a file name; empty for an empty text.
    static QString GetAnnotationNameFromText(const QString& text);
    /// The user types the text. False when he cancelled.
    bool AskText(QWidget* parent);

    void UpdateStatusInfo(Object3DMode mode) override;
    PopupResult popupTriggered(const QString& command) override;
    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
};
