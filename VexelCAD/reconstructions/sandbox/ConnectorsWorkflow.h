#pragma once

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

/// As it was put there.
struct PlacedConnector {
    int number = 0;
    int scaling = 1;  ///< the user may change its size
    ml::vec3f axis;
    bool operator==(const PlacedConnector&) const = default;
};

struct ConnectorsDesign : Design {
    std::vector<PlacedConnector> connectors;
    QString firstName, secondName;  ///< of the bodies

    QString NameOf(const Part& part) const;
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("PlacedConnectors", &ConnectorsDesign::connectors);
        field("FirstObjectName", &ConnectorsDesign::firstName);
        field("SecondObjectName", &ConnectorsDesign::secondName);
    }
};

/// Joins two bodies by prefabricated connectors that come apart.
namespace ConnectorsWorkflow {

/// By their numbers, 1 and 2.
inline constexpr Role Body{"ConnectedObjectId", TCADObjectType::Generic, "Imported"};
inline constexpr Role Lower{"ConnectorMandibleId", TCADObjectType{128}, "Connector"};
inline constexpr Role Upper{"ConnectorMaxillaId", TCADObjectType{128}, "Connector Top"};
inline constexpr Role Merged{"MergedConnectorLabelId", TCADObjectType::Generic, "Merged Connectors"};

extern const Workflow<ConnectorsDesign> Table;

/// Upright over the origin.
struct NewConnector {
    MeshPtr lower, upper;
    bool scaling = true;
};
Act<ConnectorsDesign> Add(const NewConnector& connector, const ml::frame& place);
/// Another one in its place.
Act<ConnectorsDesign> Replace(int number, const NewConnector& connector, const ml::frame& place);
Act<ConnectorsDesign> Remove(const std::vector<int>& numbers);

/// `known`: connectors that join them already, with their shapes in `host`.
std::unique_ptr<xReconstruction> Open(const std::vector<int>& objects, const std::vector<PlacedConnector>& known,
                                      const Design& host);
/// Takes the connectors' shapes over.
void CopyShapes(const Design& from, Design& to);

}  // namespace ConnectorsWorkflow
