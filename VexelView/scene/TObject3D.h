#pragma once

#include <QColor>
#include <QFont>
#include <QList>
#include <QString>
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/core/TUndoObject.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/scene/PlannerHost.h"
#include "VexelView/scene/PlannerViews.h"

class vtkProp;

/// The label that an object shows beside itself in the views.
class IxObjectInfo {
public:
    virtual ~IxObjectInfo() = default;
    virtual void SetText(const QString& text) = 0;
    virtual void SetGraphColor(const QColor& color) = 0;
};

/// What an undo step of a plan object brings back. Objects with more to remember derive from it.
struct Object3DState : UndoState {
    QString Name = "Object3D";
    QString DisplayText;
    QString Note;
    QFont Font;
    QColor Color = Qt::magenta;
    QColor OriginalColor = Qt::magenta;  ///< the user's choice; Color may be a highlight
    TObjectType Type = _BASE_OBJECT;
    TObjectType SubType = _BASE_OBJECT;
    bool Visible = true;
    bool Enabled = true;  ///< false: locked
    bool Deleted = false;
    std::vector<VolumePoint> Points;
};

/// Where a handle lies: at one point of the volume, or between two display positions.
struct HotSpot {
    bool InVolume = false;
    VolumePoint Centre;
    DisplayPoint First, Second;
};

/// An entry of an object's context menu. The view shows it and hands `Command` back to popupTriggered.
struct ContextCommand {
    QString Command;
    QString Text;
    bool Enabled = true;
    std::optional<bool> Checked = {};  ///< of a switch
    QString Menu = {};                 ///< title of the submenu that it stands in
};

/// Where an object stands, and how. What the directions mean is up to the kind of object.
struct ObjectFrame {
    VolumePoint Origin;
    std::array<VolumeVector, 3> Directions;
};

/// Base of everything in the planning scene: implants, pins, nerves, measurements, curves, and the controls of
/// the views. Collections own the objects. Positions are in volume units.
class TObject3D : public TUndoObject {
    Q_OBJECT

public:
    explicit TObject3D(PlannerHost& host);
    ~TObject3D() override;

    PlannerHost& Host() const { return m_host; }

    /// Puts everything but the texts and the owners back to its defaults.
    virtual void Init();

    // Who and what.
    TObjectType GetType() const { return m_state.Type; }
    TObjectType GetSubType() const { return m_state.SubType; }
    virtual void SetType(TObjectType type) { m_state.Type = type; }
    virtual void SetSubType(TObjectType type) { m_state.SubType = type; }
    QString TypeToString() const { return ::TypeToString(GetType()); }
    QString GetName() const { return m_state.Name; }
    QString GetRawDisplayText() const { return m_state.DisplayText; }
    /// What lists and labels show: the display text with the name behind it, or the name alone.
    QString GetDisplayText() const;
    /// Characters that a file name can't hold become underscores, in both.
    virtual void SetName(const QString& name);
    virtual void SetDisplayText(const QString& text);
    QString GetNote() const { return m_state.Note; }
    void SetNote(const QString& note) { m_state.Note = note; }
    /// Whether the object came from this item of the CAD document.
    virtual bool IsCADItem(int cadType, int cadNumber) const;

    // Look.
    virtual void SetColor(const QColor& color);
    virtual void SetOriginalColor(const QColor& color);
    QColor GetColor() const { return m_state.Color; }
    QColor GetOriginalColor() const { return m_state.OriginalColor; }
    virtual void ShowColorDialog();
    virtual void SetFont(const QFont& font) { m_state.Font = font; }
    QFont GetFont() const { return m_state.Font; }

    // States.
    virtual void SetEnabled(bool on) { m_state.Enabled = on; }
    virtual void SetSelected(bool on) { m_selected = on; }
    virtual void SetVisible(bool on) { m_state.Visible = on; }
    virtual void SetAlwaysOnTop(bool on) { m_alwaysOnTop = on; }
    virtual void SetInteractive(bool on);  ///< also tells the owners, which then render fast
    virtual void SetModified(bool on) { m_modified = on; }
    virtual bool IsEnabled() const { return m_state.Enabled; }
    virtual bool IsSelected() const { return m_selected; }
    virtual bool IsVisible(const IxPlannerView* view = nullptr) const;
    virtual bool IsVisibleOnSender(const IxPlannerView* view) const;
    virtual bool IsModified() const { return m_modified; }
    virtual bool IsValid() const { return true; }
    bool IsAlwaysOnTop() const { return m_alwaysOnTop; }
    bool IsInteractive() const { return m_interactive; }
    bool IsDrawing() const { return m_drawing; }
    bool IsLoaded() const { return m_loaded; }
    Object3DMode GetMode() const { return m_mode; }
    virtual void SetMode(Object3DMode mode) { m_mode = mode; }
    /// Brackets the time in which a tool places the object's points.
    virtual void StartDraw();
    virtual void EndDraw();
    /// Flags the object as deleted and hides it. The collection decides when it is destroyed.
    virtual void DeleteObject();
    void SetDeleted(bool deleted) { m_state.Deleted = deleted; }
    bool IsDeleted() const { return m_state.Deleted; }
    virtual void Reset(int full);

    // Label beside the object.
    virtual void SetInfoVisibility(bool on) { m_infoVisible = on; }
    bool GetInfoVisibility() const { return m_infoVisible; }
    virtual void UpdateInfo(IxPlannerView* view);
    virtual void UpadteInfoText();
    virtual std::string GetStdInfoString() const;
    virtual bool IsBoneDensity() const { return false; }
    virtual void UpdateBoneDensity(IxPlannerView* view, bool on);

    // Points.
    int GetMaxPoints() const { return m_maxPoints; }
    int GetPointCount() const { return static_cast<int>(m_state.Points.size()); }
    const std::vector<VolumePoint>& Points() const { return m_state.Points; }
    /// False when the object holds all the points that it can.
    virtual bool AddPoint(const VolumePoint& point, IxPlannerView* view = nullptr);
    virtual void DeletePoint(int index);
    virtual void Move(const VolumeVector& delta);
    /// The volume was turned, mirrored or resampled: `matrix` maps positions to where they lie now, row by row.
    virtual void ApplyTransform(const std::array<double, 16>& matrix);
    virtual void SetCenter(const VolumePoint& centre, IxPlannerView* view);
    /// What the slice views turn to when they are centred on the object. Nothing when it has no place.
    virtual std::optional<ObjectFrame> GetFrame() const;
    virtual bool GetDimensions(double* dimensions) const;
    /// Whether two display positions count as the same point for the mouse.
    static bool MouseOnPoint2D(const DisplayPoint& a, const DisplayPoint& b);

    // The windows that show the object, each once.
    virtual void AddOwner(IxPresenterWindow* window);
    void DeleteOwners() { m_owners.clear(); }
    QList<IxPresenterWindow*> Owners() const;
    bool IsOwner(const IxPresenterWindow* window) const;
    virtual void LayoutChanged();
    virtual void SetLayoutType(TLayoutType type) { m_layoutType = type; }
    TLayoutType GetLayoutType() const { return m_layoutType; }
    void SetDesktopType(TDesktopView view) { m_desktopType = view; }
    TDesktopView GetDesktopType() const { return m_desktopType; }
    virtual void SetResetCrosssectionPan(bool on) { m_resetCrosssectionPan = on; }
    virtual void DrawOwnerImages(int mode);
    virtual void UpdateOwnerWidgetFilterImages();
    /// Objects that draw in the views make their parts on Shown and Rendered and drop them on Destroyed.
    virtual void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event);
    /// Whether a picked prop of a view belongs to the object. The number tells which part; 0: none.
    virtual int ContainsProp(const vtkProp*) const { return 0; }
    void FitOrigin3D();

    // Mouse.
    virtual void UpdateStatusInfo(Object3DMode mode);
    /// Entries of the context menu; subclasses add theirs.
    virtual QList<ContextCommand> SetupPopup(IxPlannerView* view) const;
    enum class PopupResult { Nothing, DeleteObject, DeletePoint };
    virtual PopupResult popupTriggered(const QString& command);

    // Handles on the lines that the owners' planes draw across `view`. `n` counts the other slice windows from 1.
    /// The view whose plane is the n-th line: the window's main view, or its view `index`.
    virtual IxPlannerView* GetAxis(const IxPlannerView* view, int n, THotSpotType spot, int index) const;
    /// Nothing when the handle has no place on the view.
    virtual std::optional<HotSpot> GetHotSpot(const IxPlannerView* view, THotSpotType spot, int n, int index) const;
    virtual QColor GetHotSpotColor(const IxPlannerView* view, THotSpotType spot, int n, int index) const;
    /// Cross-sections of the first other window that has more than one; `n` is its number.
    int GetCrossCount(const IxPlannerView* view, int& n) const;
    int GetSenderCrossCount(const IxPlannerView* view) const;
    void SetCrossSpacing(const IxPlannerView* view, double spacing);

    // The project. Every key is the prefix with a fixed name directly behind it.
    /// A failure means that the record would be incomplete: then the project isn't saved.
    virtual Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// A failure means that the record can't be used. Its collection then keeps it as it is.
    virtual Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
    virtual void SaveMinToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// A short record, such as another program's plan has of an object that is here already. A failure leaves it as it
    /// was.
    virtual Status LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix);
    virtual void SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    Status SaveToXMLFile(const QString& path) const;
    Status LoadFromXMLFile(const QString& path);

    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

protected:
    /// For subclasses whose state derives from Object3DState: the part that belongs here.
    void StoreUndoState(Object3DState& state) const { state = m_state; }
    void RestoreUndoState(const Object3DState& state);

    void SetMaxPoints(int count) { m_maxPoints = count; }
    std::vector<VolumePoint>& Points() { return m_state.Points; }

    std::unique_ptr<IxObjectInfo> Info;
    int CurrentPoint = -1;  ///< the point being edited

private:
    void Rename();

    PlannerHost& m_host;
    Object3DState m_state;
    std::vector<GuardedPtr<IxPresenterWindow>> m_owners;
    TLayoutType m_layoutType = _NOT_DEFINED_TYPE;
    TDesktopView m_desktopType = _DEFAULT_DESK;
    Object3DMode m_mode = _IDLE_MODE;
    int m_maxPoints = 0;
    bool m_selected = false;
    bool m_alwaysOnTop = true;
    bool m_interactive = false;
    bool m_drawing = false;
    bool m_infoVisible = true;
    bool m_modified = false;
    bool m_loaded = false;
    bool m_resetCrosssectionPan = false;
};
