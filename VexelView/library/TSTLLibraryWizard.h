#pragma once

#include <QPointer>

#include "VexelView/core/TUndoObject.h"
#include "VexelView/items/TItem3DCollection.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"

/// The library panel at work on the plan: what the user picks appears at once on the implant. Apply keeps it, cancel
/// gives an implant its old state back and removes a new one. Either is one step of undo, or none.
class TSTLLibraryWizard : public TSTLLibraryBaseViewer {
    Q_OBJECT

public:
    TSTLLibraryWizard(STLLibraryManager* manager, TItem3DCollection& items, QWidget* parent = nullptr);
    ~TSTLLibraryWizard() override;

    struct NewImplant {
        QString Tooth;
        VolumePoint Platform;
        VolumeVector Axis;  ///< out of the bone
    };
    /// New implants that share every choice until the user goes to one of them. Returns the last one.
    TImplant* addNewImplants(const std::vector<NewImplant>& wanted);
    /// A new implant for a tooth, beginning with the choice last applied. `axis` points out of the bone. Null when the
    /// library has no implant with a mesh; the user was told.
    TImplant* addNewImplant(const QString& tooth, const VolumePoint& platform, const VolumeVector& axis);
    struct Abutment {
        stllib::STLAbutment Part;
        VolumePoint Towards;  ///< the crown's top, to which it leans
    };
    /// A new implant of exactly this size, with the sleeve of its catalogue, kept at once; or a failure, and no implant.
    /// What the panel shows doesn't matter. `turn` is where the implant's first side looks.
    Status placeImplant(const NewImplant& place, const stllib::STLImplant& size, const VolumeVector& turn,
                        const std::optional<Abutment>& abutment = {});
    /// Shows what the implant is made of, for a change.
    void showSelectionForExistingImplant(TImplant* implant);

    // Sizes of the same line and diameter, without opening the panel.
    bool canGetNextImplant(const TImplant& implant) const { return Neighbour(implant, true).has_value(); }
    bool canGetPreviousImplant(const TImplant& implant) const { return Neighbour(implant, false).has_value(); }
    /// One size longer or shorter, with its sleeve; parts and platform stay. One step of undo.
    Status resizeImplant(TImplant& implant, bool longer);

signals:
    /// The panel can close. False after a cancel.
    void finished(bool kept);

private:
    /// Ends what was worked on and chooses what was applied last.
    void Begin();
    /// The implant alone, without its parts.
    Result<TImplant*> Create(const NewImplant& place, const stllib::ImplantChoice& choice);
    /// Failures only.
    void Tell(const Status& outcome);
    void Work(TImplant* implant);
    /// Goes to the implant before or after this one in the plan; what was changed here stays.
    void StepTo(int direction);
    std::vector<TImplant*> Implants() const;
    void updateImplantObjectVisibility(TImplant& implant);
    void End(bool keep);
    /// The other new implants stay as they are now, or go.
    void EndGroup(bool keep);
    /// Makes all changes since `m_before` one step.
    void RecordStep(TImplant& implant);
    /// Gives the implant what is chosen; it stays as it was when a mesh is missing.
    Status updateImplant(TImplant& implant, const stllib::ImplantChoice& choice);
    void SetSleeve(TImplant& implant, const std::optional<stllib::STLSleeve>& sleeve);
    std::optional<stllib::STLImplant> Neighbour(const TImplant& implant, bool longer) const;

    STLLibraryManager& m_manager;
    TItem3DCollection& m_items;
    QPointer<TImplant> m_implant;             ///< being worked on
    std::unique_ptr<UndoState> m_before;      ///< none for a new implant
    std::vector<QPointer<TImplant>> m_group;  ///< new ones that follow each choice
};
