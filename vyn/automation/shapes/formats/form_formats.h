#pragma once
// Formats of a shape's form: adjust values, and where connectors dock.
#include "core/api/shape_formats.h"
#include "core/drawing/connector.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/automation/shapes/formats/format_object.h"

/// The numbers behind the yellow handles, as fractions of the shape. Counted from 1.
class KVynAdjustments : public KCoreObject<oldapi::ZavAdjustments>, public IZavAdjustHandlesEx {
    Z_MAP_BEGIN(KVynAdjustments)
    Z_ITEM(oldapi::ZavAdjustments)
    Z_ITEM(IZavAdjustHandlesEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::AbstractShape *shape);
    uint32_t GetCount() override;
    /// Numbers are no objects.
    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    MEMBERS_OF_ZavAdjustments

    HRESULT GetControlPointCount(int32_t *count) override;
    HRESULT GetAdjustHandle(int32_t index, IZavAdjustHandle **out) override;
    HRESULT SetAdjustValues(const std::vector<std::optional<int32_t>> &values) override;

private:
    ObjectRef<drawing::AbstractShape> m_shape;
};

/// Ends of connectors. Sites count from 1; -1 is a free end.
class KVynConnectorFormat : public KFormatObject<oldapi::ZavConnectorFormat>, public IZavConnectorFormatEx {
    Z_MAP_BEGIN(KVynConnectorFormat)
    Z_ITEM(oldapi::ZavConnectorFormat)
    Z_ITEM(IZavConnectorFormatEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT _BeginConnect(oldapi::ZavShape *shape, int32_t site) override { return connectShapeEnd(true, shape, site); }
    HRESULT _EndConnect(oldapi::ZavShape *shape, int32_t site) override { return connectShapeEnd(false, shape, site); }
    HRESULT BeginDisconnect() override { return disconnectConnectorEnds(true); }
    HRESULT EndDisconnect() override { return disconnectConnectorEnds(false); }
    HRESULT get_BeginConnected(oldapi::ZavTriState *result) override { return connectorEndConnected(true, result); }
    HRESULT get_EndConnected(oldapi::ZavTriState *result) override { return connectorEndConnected(false, result); }
    HRESULT get__BeginConnectedShape(oldapi::ZavShape **result) override { return connectorEndConnectedShape(true, result); }
    HRESULT get__EndConnectedShape(oldapi::ZavShape **result) override { return connectorEndConnectedShape(false, result); }
    HRESULT get_BeginConnectionSite(int32_t *result) override { return site(true, result); }
    HRESULT get_EndConnectionSite(int32_t *result) override { return site(false, result); }
    Z_PROPERTY(oldapi::ZavConnectorType, Type)
    HRESULT ApplyConnectorRoute() override;
    HRESULT RouteConnector(const ZavRouteEnd &begin, const ZavRouteEnd &end, std::vector<QPoint> *way) override;

protected:
    const char *apiName() const override { return "KConnectorFormatBase"; }

private:
    drawing::AbstractShape *single();
    HRESULT connectShapeEnd(bool begin, oldapi::ZavShape *shape, int site);
    HRESULT disconnectConnectorEnds(bool begin);
    HRESULT connectorEndConnected(bool begin, oldapi::ZavTriState *result);
    HRESULT connectorEndConnectedShape(bool begin, oldapi::ZavShape **result);
    HRESULT site(bool begin, int32_t *result);

    std::optional<KConnectRouter2> m_router; ///< once a way was found
};

HRESULT createAdjustments(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::ZavAdjustments **out);
HRESULT createConnectorFormat(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavConnectorFormat **out);

int connectionSiteCountOf(const drawing::AbstractShape *shape);
/// A connector takes the shortest way between its shapes; other shapes have all that dock at them rerouted. S_FALSE
/// when there is nothing to do.
HRESULT rerouteConnections(drawing::AbstractShape *shape);
