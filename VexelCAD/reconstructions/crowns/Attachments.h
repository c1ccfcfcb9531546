#pragma once

#include "VexelCAD/reconstructions/crowns/MillingSteps.h"

/// Bought attachments and simple bodies are put on finished crowns, which they become part of or are cut out of.
namespace CrownWorkflow {

inline constexpr Role Attachment{"BarAttachmentId", TCADObjectType{82}, "Attachment"};
/// What snaps onto it. That stays a body of its own, and goes when the attachment does.
inline constexpr Role AttachmentHousing{"HousingId", TCADObjectType{154}, "Housing"};
inline constexpr Role AttachmentMatrix{"MatrixId", TCADObjectType{155}, "Matrix"};

/// A prefabricated body as one sound surface; files may have it as several that overlap. Fails when it isn't closed.
Result<MeshPtr> MakeSolid(const MeshPtr& body, Job& job);

/// Where they lie in the patient; those that there aren't are null.
struct PlacedAttachment {
    BarAttachment how;
    MeshPtr body, housing, matrix;
};
Act<CrownDesign> AddAttachment(int jaw, const PlacedAttachment& placed);
/// All of the jaw, or the last one that was bought or wasn't.
Act<CrownDesign> RemoveAttachments(int jaw, std::optional<bool> lastBought = {});
Act<CrownDesign> RemoveAttachment(int jaw, int number);
/// The bodies that they touch take them over. Those that touch none, or that can't be joined, stay as they are.
struct AttachmentReport : MillingReport {
    QStringList apart;  ///< attachments that touch no body
};
Act<CrownDesign> SubtractAttachments(int jaw, float roundness, std::shared_ptr<AttachmentReport> report);
/// Asks whether the work goes on without those that are left.
Status NeedNoAttachments(CrownDesign& design, Job& job);

}  // namespace CrownWorkflow
