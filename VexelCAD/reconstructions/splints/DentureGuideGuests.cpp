/*
 * Opens splints and connectors as guests on the results of denture guides. ServeDentureGuides puts
 * both functions into the hooks of DentureGuide and has to run before those are called. OpenSplint
 * makes an ordinary workflow case of the hosts and begins it as any other, while OpenConnectors
 * pairs the splint and the finished denture of the first host.
 */
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/dentures/DentureGuide.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"

/// Over the dentures as over any teeth.
static std::unique_ptr<xReconstruction> OpenSplint(const std::vector<DentureDesign>& hosts) {
    WorkflowCase dentures;
    for (const DentureDesign& host : hosts) {
        const bool upper = host.jaw == xDocument::Maxilla;
        (upper ? dentures.upperJaw : dentures.lowerJaw) = host.Shared(DentureGuide::Anatomy);
        MeshPtr& other = upper ? dentures.lowerJaw : dentures.upperJaw;
        // The other jaw's scan only fills a gap. If both jaws are hosts, each one's own anatomy
        // wins in either order, because it is assigned above without a check.
        if (!other) other = host.Shared(SetupWorkflow::OtherJaw);
        for (const int tooth : MockupWorkflow::TeethOf(host)) dentures.teeth[tooth];
    }
    WorkflowTable::Designs designs;
    if (const auto begun = SplintWorkflow::Begin(dentures))
        for (const DentureDesign& design : *begun) {
            const auto own = std::make_shared<DentureDesign>(design);
            for (const DentureDesign& host : hosts)
                if (host.jaw == own->jaw) own->up = host.up;  // a closed body doesn't tell it as surely
            designs.push_back(own);
        }
    return Guests::Open<SetupDesign>(SplintWorkflow::Table, designs);
}

static std::unique_ptr<xReconstruction> OpenConnectors(const std::vector<DentureDesign>& hosts) {
    const auto design = std::make_shared<ConnectorsDesign>();
    QString jaw;
    if (!hosts.empty()) {
        // The names tell the jaw only if the guide has a place. Without hosts neither body is set
        // and the names stay plain.
        if (hosts.front().guidePlace) jaw = ' ' + xDocument::GetBoneType(hosts.front().jaw);
        design->meshes[{ConnectorsWorkflow::Body, 1}] = hosts.front().Shared(DentureGuide::Splint);
        design->meshes[{ConnectorsWorkflow::Body, 2}] = hosts.front().Shared(DentureWorkflow::Finished);
    }
    design->firstName = QObject::tr(DentureGuide::Splint.name) + jaw;
    design->secondName = QObject::tr(DentureWorkflow::Finished.name) + jaw;
    return Guests::Open<ConnectorsDesign>(ConnectorsWorkflow::Table, {design});
}

void SplintWorkflow::ServeDentureGuides() {
    DentureGuide::OpenSplint() = ::OpenSplint;
    DentureGuide::OpenConnectors() = ::OpenConnectors;
}
