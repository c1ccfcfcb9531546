#pragma once

#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

/// The lips on photographs, by the numbers of those: the points that the user has set, in the picture's own frame.
struct LipLines : std::map<int, std::vector<ml::vec3f>> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};

struct SmileGuideList : std::vector<xSmileDesignHelperPrimitive> {
    /// An element for each. Reading adds one.
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};

/// How the patient smiles, as his photographs show it. With two jaws the first one's has it.
struct SmileDesign : Design {
    LipLines lips;
    SmileGuideList guides;
    int picture = -1;  ///< the one that the guides lie on

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("LipLines", &SmileDesign::lips);
        field("ActiveImageId", &SmileDesign::picture);
        field("SmileDesignHelperPrimitive", &SmileDesign::guides);
    }
};

/// Prepares photographs of the patient, so that teeth can be arranged between his lips. It stands in for the first step
/// of workflows that have a picture of his face.
class xSmileDesignReconstruction : public Reconstruction<SmileDesign> {
public:
    enum Step : int { Calibration = 0, LipLine = 1, HelperTemplate = 2 };
    static const Workflow<SmileDesign> Table;
    static constexpr const char* Element = "SmileDesignReconstruction";

    xSmileDesignReconstruction();
    ~xSmileDesignReconstruction() override;

    /// Whether any of these objects is a picture of the face.
    static bool IsFor(const std::vector<int>& objects);
    /// On the scans of the hosts.
    static std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);
    /// Projects can hold it then.
    static void Register();
    /// The one that knows the lips on a picture, if any does: that of the workflow that the user works on before
    /// others.
    static const xSmileDesignReconstruction* FindFor(int picture);

    SmileDesign GetSmile() const { return Take().front(); }
    Status SetLipLine(int picture, const std::vector<ml::vec3f>& line);
    Status SetGuides(const QString& what, int picture, const std::vector<xSmileDesignHelperPrimitive>& guides);

private:
    Status ChangeSmile(const QString& what, const std::function<void(SmileDesign&)>& change);
};
