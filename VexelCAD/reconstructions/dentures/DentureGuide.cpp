/*
 * Leads a finalized denture to a guide, a splint and a base that connectors join. Guest workflows
 * behind OpenSplint and OpenConnectors make splint and connectors; the acts here take over their
 * meshes, cut them free of teeth, gum and denture, and keep them as parts of the design. Two
 * dentures pass the connectors one after the other, in the order that guidePlace gives.
 */
#include "VexelCAD/reconstructions/dentures/DentureGuide.h"

#include "VexelCAD/library/guides/KeepOff.h"

using namespace DentureGuide;
using DentureWorkflow::Base, DentureWorkflow::Finished;

// The reference lets the module above assign its workflow. That has to happen before the step
// opens, as calling an empty std::function throws.
OpenGuest& DentureGuide::OpenSplint() {
    static OpenGuest open;
    return open;
}

OpenGuest& DentureGuide::OpenConnectors() {
    static OpenGuest open;
    return open;
}

// Runs FinalizeDenture twice: without reduction for the denture in one piece, then with it for the
// base with pockets and separate teeth. Anatomy has to take the first result before the second run
// replaces Finished.
Status DentureGuide::MakeBodies(DentureDesign& design, Job& job) {
    if (!design.Mesh(Base))
        return Fail(Failure::Kind::BadInput, QObject::tr("Denture bases have to be defined first.").toStdString());
    const bool apart = std::exchange(design.ToothReductionCoping, false);
    Status made = DentureWorkflow::FinalizeDenture(design, job);
    if (made) {
        design.meshes[{Anatomy, 0}] = design.Shared(Finished);
        design.ToothReductionCoping = true;
        made = DentureWorkflow::FinalizeDenture(design, job);
    }
    // Also reached after a failure, so the user's setting comes back either way.
    design.ToothReductionCoping = apart;
    // Without an opposite denture it is 0. Of two, the one with the smaller jaw number gets 1, the
    // other 2.
    design.guidePlace = !design.opposite ? 0 : design.jaw < design.opposite->jaw ? 1 : 2;
    return made;
}

namespace {

// The first match wins; null tells that the guest has made none. Joined parts count whatever the
// jaw of their design.
MeshPtr TakeMade(const DentureDesign& design, const Role& role, int number) {
    for (const auto& own : design.guest->Take())
        if (own->jaw == design.jaw || role == Joined)
            if (const MeshPtr mesh = own->Shared(role, number)) return mesh;
    return {};
}

Status TakeSplint(DentureDesign& design, Job&) {
    const MeshPtr splint = TakeMade(design, MadeSplint, 0);
    if (!splint)
        return Fail(Failure::Kind::BadInput, QObject::tr("Gingiva base has to be created first.").toStdString());
    design.meshes[{Splint, 0}] = splint;
    return {};
}

/// Connectors may reach through the body that they stand in.
Status KeepFree(MeshPtr& body, xPolyData* from, float gap, Job& job) {
    if (!from || !Meet(body.get(), from)) return {};
    auto free = dentures::CutFree(body.get(), from, gap, job);
    if (!free) return tl::unexpected(free.error());
    if (*free) body = MeshPtr(std::move(**free));
    return {};
}

Act<DentureDesign> TakeJoined(bool other) {
    return [other](DentureDesign& design, Job& job) -> Status {
        // Passes over a denture whose turn is at the other step: place 2 belongs to
        // OtherConnectors, 0 and 1 to Connectors.
        if ((design.guidePlace == 2) != other) return {};
        MeshPtr splint = TakeMade(design, Joined, 1), base = TakeMade(design, Joined, 2);
        if (!splint || !base)
            return Fail(Failure::Kind::BadInput, QObject::tr("Connectors have to be defined first.").toStdString());
        constexpr float Least = 0.01f;
        if (Status free = KeepFree(splint, design.Mesh(Anatomy), Least, job); !free) return free;
        for (MeshPtr* const body : {&splint, &base})  // behind the last teeth the splint may reach the gum
            if (Status free = KeepFree(*body, design.Mesh(Roles::BlockoutSurface), design.Offset + Least, job); !free)
                return free;
        // The base keeps TeethOffset from each tooth, so that connectors don't fill its pockets.
        for (const auto& [part, tooth] : std::map(design.meshes))
            if (part.first == DentureWorkflow::Tooth)
                if (Status free = KeepFree(base, tooth.get(), design.TeethOffset, job); !free) return free;
        // Stored only once all cuts have worked, so a failure leaves the former parts.
        design.meshes[{Splint, 0}] = splint;
        design.meshes[{Guide, 0}] = base;
        return {};
    };
}

std::unique_ptr<xReconstruction> Connect(std::vector<DentureDesign> hosts, bool other) {
    std::erase_if(hosts, [other](const DentureDesign& host) { return (host.guidePlace == 2) != other; });
    return OpenConnectors()(hosts);
}

std::function<bool(const DentureDesign&)> StandsAt(int place) {
    return [place](const DentureDesign& design) { return design.guidePlace == place; };
}

}  // namespace

// clang-format off
Workflow<DentureDesign> DentureGuide::AddTo(Workflow<DentureDesign> table) {
    // A single denture goes from Connectors straight to Texts. With two, place 1 leads on to
    // OtherConnectors, where place 2 gets its connectors.
    return table.from(DentureWorkflow::Finalize)
            .next(2, BiteSplint, QT_TR_NOOP("Denture Guide"), {MakeBodies})
        .step(BiteSplint, QT_TR_NOOP("Bite Splint"), "").makes({Anatomy, Finished, DentureWorkflow::Tooth})
            .shows({{Anatomy, 1}})
            .guest([](const auto& hosts) { return OpenSplint()(hosts); })
            .next(0, Connectors, QT_TR_NOOP("Next Step"), {TakeSplint})
        .step(Connectors, QT_TR_NOOP("Connectors"), "").makes({Splint, Guide}).shows({{Splint, 1}, {Finished, 1}})
            .guest([](const auto& hosts) { return Connect(hosts, false); })
            .next(0, OtherConnectors, QT_TR_NOOP("Next Step"), {TakeJoined(false)}).when(StandsAt(1))
            .next(1, Texts, QT_TR_NOOP("Next Step"), {TakeJoined(false)}).when(StandsAt(0))
        .step(OtherConnectors, QT_TR_NOOP("Connectors"), "").shows({{Splint, 1}, {Finished, 1}})
            .guest([](const auto& hosts) { return Connect(hosts, true); })
            .next(0, Texts, QT_TR_NOOP("Next Step"), {TakeJoined(true)})
        .step(Texts, QT_TR_NOOP("Texts"), "DentureTexts").shows({{Splint, 1}, {Guide, 1}})
            .next(0, GenuineCheck, QT_TR_NOOP("Next Step"))
        .step(GenuineCheck, QT_TR_NOOP("Genuine Check"), "DentureGuides").shows({{Splint, 1}, {Guide, 1}});
}
// clang-format on
