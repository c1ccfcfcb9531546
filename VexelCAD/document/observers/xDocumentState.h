/*
 * Gathers the document's event sources and the callback observer in one object, through which
 * changes are announced. Most announcements go to callbacks only: Announce builds a function type
 * from its arguments, and the callbacks registered with that signature are run. The three
 * overrides also serve the listeners of their base source. Several bases have a Register of their
 * own, so a caller must name the one it means, as in state.xActiveJawEventSource::Register. The
 * object stores nothing about what it announces.
 */
#pragma once

#include <QString>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"

class xLoadProject;
class xMeshLabel;
class xReconstructionBase;

/// Tells everybody what changed in the document, and draws the views. Whoever changed something visible calls it.
/// Listeners register on the event source of their interface, callbacks on the observer; callbacks hear first.
class xDocumentState : public xObjectsChangeEventSource,
                       public xReconstructionsChangeEventSource,
                       public xReconstructionNameChangeEventSource,
                       public xActiveJawEventSource,
                       public xReconstructionActiveToothSource,
                       public xSceneEventSource,
                       public xLambdaObserver {
public:
    /// Kinds of events. Each is a type of its own, since callbacks are told apart by their signature.
    enum class TMeasuresChangeEvent { Added, Deleted, Completed, Started, Visibility, Name, Color };
    enum class TActiveReconstructionWizardShowHide { Show, Hide };
    enum class TSmileDesignViewShowHide { Show, Hide };
    enum class TActiveSmileDesignReconstructionEnableDisable { Enable, Disable };
    enum class TSmileDesignReconstructionPreviewEnableDisable { Enable, Disable };
    // With a single value the enum tells a callback nothing beyond its type, which serves to pick
    // the signature.
    enum class TActiveSmileDesignReconstructionImageChange { Changed };
    enum class TActiveSmileDesignImageChange { Changed };
    enum class TEnableShowMaxillaryMandibularTeeth { Show, Hide };
    enum class TEnableDisablePlacementTools { Enable, Disable };
    enum class TEditMarginLines { Edit };
    enum class TFinalizeMarginLines { Finalize };
    enum class TCreateBlockout { Create };
    enum class TCreateDentureBase { Create };
    enum class TCreateBottoms { Create };
    enum class TCreateShrinks { Create };
    enum class TCreateAbutments { Create };
    enum class TUpdateNextPrevButtons { Update };
    enum class TReconstructionWizardStepChange { PanelReady, LandmarksPlaced };

    // Overrides the source's own method, so a caller that knows only the base source reaches the
    // callbacks as well.
    void NotifyObjectsChange(IxObjectsChangeEvent* sender, TVisualObjectEvent event, int objectId) override;
    // Default arguments follow the type through which a call is made, not the override that runs,
    // so this default should stay equal to the one in the base class.
    void NotifyObjectsPropertyChange(IxObjectsChangeEvent* sender, xVisualObject* object,
                                     TVisualObjectProperty property, bool senderToo = false) override;
    void NotifyActiveToothChange(IxReconstructionActiveToothEvent* sender,
                                 xReconstructionBase* reconstruction) override;

    void NotifyProjectSavingStateChange(TProjectSavingState state) const { Announce(state); }
    void NotifyProjectReadFinished(xLoadProject* project) const { Announce(project); }
    // Callbacks for this take two parameters, those for NotifyMeasureChange a third one, the id.
    // They are separate signatures: whoever wants both kinds of news must register twice.
    void NotifyMeasuresChange(void* sender, TMeasuresChangeEvent event) const { Announce(sender, event); }
    void NotifyMeasureChange(void* sender, TMeasuresChangeEvent event, int id) const { Announce(sender, event, id); }
    void NotifyActiveReconstructionWizardShowHide(TActiveReconstructionWizardShowHide event) const { Announce(event); }
    void NotifySmileDesignViewShowHide(TSmileDesignViewShowHide event) const { Announce(event); }
    void NotifyActiveSmileDesignReconstructionEnableDisable(xReconstructionBase* r,
                                                            TActiveSmileDesignReconstructionEnableDisable e) const {
        Announce(r, e);
    }
    // Has the same shape as the method above; only the enum's type keeps the callbacks of the two
    // apart, though both enums have the values Enable and Disable.
    void NotifySmileDesignReconstructionPreviewEnableDisable(xReconstructionBase* r,
                                                             TSmileDesignReconstructionPreviewEnableDisable e) const {
        Announce(r, e);
    }
    // The photo comes between the reconstruction and the enum, and a callback must declare its
    // parameters in this order to be found.
    void NotifyActiveSmileDesignReconstructionImageChange(xReconstructionBase* r, xMeshLabel* photo) const {
        Announce(r, photo, TActiveSmileDesignReconstructionImageChange::Changed);
    }
    void NotifyActiveSmileDesignImageChange(xMeshLabel* photo) const {
        Announce(photo, TActiveSmileDesignImageChange::Changed);
    }
    /// Which teeth of which jaw are shown, and how clearly.
    void NotifyEnableShowMaxillaryMandibularTeeth(TEnableShowMaxillaryMandibularTeeth event) const { Announce(event); }
    void NotifyShowMaxillaryMandibularTeeth(TShowMaxillaryMandibularTeeth teeth,
                                            TShowMaxillaryMandibularElement element) const {
        Announce(teeth, element);
    }
    // Opacity and flag make this a signature of its own, so callbacks for
    // NotifyShowMaxillaryMandibularTeeth don't hear it.
    void NotifyShowMaxillaryMandibularTeethOpacity(TShowMaxillaryMandibularTeeth teeth,
                                                   TShowMaxillaryMandibularElement element, double opacity,
                                                   bool flag) const {
        Announce(teeth, element, opacity, flag);
    }
    /// The number of a dataset, or with ActiveLayer of the layer, -1 without one.
    void NotifyDatasetChange(TDatasetEvent event, int number) const { Announce(event, number); }
    /// A cross in space where a tool works; null hides it.
    void UpdateMPRCursorIn3D(const float* point, TRenderingLayer layer) const { Announce(point, layer); }
    void NotifyEnableDisablePlacementTools(TEnableDisablePlacementTools event) const { Announce(event); }
    // The reconstruction comes first and the enum second. The methods below that take a
    // reconstruction and an enum keep to this order, so their callbacks differ in the second
    // parameter alone.
    void NotifyEditMarginLines(xReconstructionBase* r) const { Announce(r, TEditMarginLines::Edit); }
    void NotifyFinalizeMarginLines(xReconstructionBase* r) const { Announce(r, TFinalizeMarginLines::Finalize); }
    void NotifyCreateBlockout() const { Announce(TCreateBlockout::Create); }
    void NotifyCreateDentureBase(xReconstructionBase* r) const { Announce(r, TCreateDentureBase::Create); }
    void NotifyCreateBottoms() const { Announce(TCreateBottoms::Create); }
    void NotifyCreateShrinks() const { Announce(TCreateShrinks::Create); }
    void NotifyCreateAbutments() const { Announce(TCreateAbutments::Create); }
    void NotifyUpdateNextPrevButtons(xReconstructionBase* r) const { Announce(r, TUpdateNextPrevButtons::Update); }
    // The value is announced even if the caller leaves it out. A callback must therefore take the
    // event and an int, and gets 0 for the int by default.
    void NotifyReconstructionWizardStepChange(TReconstructionWizardStepChange event, int value = 0) const {
        Announce(event, value);
    }
    // Names the signature by hand because Announce would deduce QString by value, which is another
    // function type than the one with const QString&. Callbacks must take the title by const
    // reference.
    void NotifyUpdateReconstructionWizardTitle(xReconstructionBase* reconstruction, const QString& title) const {
        Notify<std::function<void(xReconstructionBase*, const QString&)>>(reconstruction, title);
    }

    /// Draw the views; see xScene. The scene's listeners hear of repaint, refresh and reset once all views are done.
    void SceneRepaint(bool resetCamera = false, const TViewTarget& target = {},
                      const std::function<void(xView*, TViewEvent)>& callback = {});
    void SceneRefresh(const TViewTarget& target = {});
    // A literal 0 fits this overload and the one with bounds equally well and doesn't compile;
    // write 0.0 for a zoom.
    void SceneReset(double zoom, const TViewTarget& target = {});
    void SceneReset(const double* bounds, const TViewTarget& target = {});
    // This and the next method are const and tell no listener; they only reach the scene, and do
    // nothing without one.
    void SceneLock(bool lock, const TViewTarget& target = {}) const;
    void SetSceneRenderQuality(TRenderQuality quality, const TViewTarget& target = {}) const;

private:
    // Args are deduced by value, so references and outer const fall away, and the static types of
    // the arguments decide who is called. NotifyObjectsChange with Added and 7 looks for
    // void(TVisualObjectEvent, int). Passing a bool in place of the int, or a bare nullptr in
    // place of a typed pointer, would name another signature and miss those callbacks, with no
    // error to show for it.
    template <class... Args>
    void Announce(Args... args) const {
        Notify<std::function<void(Args...)>>(args...);
    }
};
