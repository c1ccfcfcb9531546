#pragma once

#include "VexelCAD/document/observers/DocumentTypes.h"

/// How the light falls on a surface. The numbers are stored in projects.
enum class TActorProperties : int {
    Surface = 0,
    Textured = 1,
    Shiny = 2,
    Unchanged = 3,
    VertexColors = 4,
    Kept = 5,  ///< like Unchanged, for actors that share the look of another
    Picture = 6,
    Matte = 7,
    Contacts = 8,
    TransparentContacts = 9,
};

enum class TRepresentation : int { Shading = 0, Flat = 1, Wireframe = 2, Outline = 7, OutlineWithSurface = 8 };
inline bool HasOutline(TRepresentation r) {
    return r == TRepresentation::Outline || r == TRepresentation::OutlineWithSurface;
}

/// Something that draws into the views of one mode.
class xRenderProperty {
public:
    virtual ~xRenderProperty() = default;
    virtual void OnViewWidgetEvent(xView* view, TViewEvent event) = 0;
    virtual void SetViewMode(const TViewMode& mode) { m_viewMode = mode; }
    virtual TActorProperties GetActorProperties() const { return m_actorProperties; }

    TViewMode GetViewMode() const { return m_viewMode; }
    void SetActorProperties(const TActorProperties& properties) { m_actorProperties = properties; }
    void SetTexturedActorProperties(const TActorProperties& properties) { m_texturedActorProperties = properties; }
    bool GetGlossy() const { return m_glossy; }
    double GetDiffuse() const { return m_diffuse; }

protected:
    TViewMode m_viewMode = TViewMode::View3D;
    TActorProperties m_actorProperties = TActorProperties::Surface;
    TActorProperties m_texturedActorProperties = TActorProperties::Textured;
    bool m_glossy = true;
    double m_diffuse = 1;
};
