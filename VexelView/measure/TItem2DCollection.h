#pragma once

#include "VexelView/scene/TObject3DCollection.h"

class TItem2D;
class ViewHost;
class xMeasurementsTool;

/// The measurements and notes of the plan. What was deleted stays in the list, hidden, until the window closes: undo
/// may bring it back.
class TItem2DCollection : public TObject3DCollection {
    Q_OBJECT

public:
    explicit TItem2DCollection(ViewHost& host);
    ~TItem2DCollection() override;

    /// What SetMode lets the mouse draw.
    enum Mode { NoMode = 0, DrawAnnotation = 1, DrawDistance = 2, DrawAngle = 3, DrawRegion = 4, Sculpt = 10 };
    void SetMode(int mode) override;

    /// New items are numbered; a number isn't given twice.
    TObject3D* AddObject(TObjectType type, TObjectType subType = _BASE_OBJECT) override;
    using TObject3DCollection::AddObject;
    bool DeleteItemIndex(int index, bool force = false) override;
    /// Deletes all of them in one undo step.
    void DeleteMeasurements(bool keepAnnotations);

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

public slots:
    void ItemFinish(TObjectType type) override;

signals:
    void finishAnnotation();
    void finishDistance();
    void finishAngle();
    void finishPoly();
    void finishSculpting();

protected:
    bool IsSaved(const TObject3D& item) const override;

private:
    xMeasurementsTool* Tool() const;

    ViewHost& m_views;
    int m_annotations = 0, m_distances = 0, m_angles = 0, m_regions = 0;
    int m_toldOf3D = 0;  // measurements that the project won't keep
};
