#pragma once
#include "core/base/types.h"

#include <QTransform>
#include <vector>

class AbstractLayer;
struct IKDataLayer;
struct IKTextEnv;
namespace drawing {
class IThemeAgent;
}
namespace chart {
class KCT3DSphereModelCacheManager;
}
class TxIdAllocOperator;

/// One view of a document or of one of its layers. Slides wrap the context of their pane in one with a theme of their
/// own: what belongs to a view is therefore kept by getVisualDescriptor, never by the context's address.
class AbstractContext {
public:
    virtual ~AbstractContext() = default;
    virtual drawing::IThemeAgent *getTheme() const = 0;
    virtual QTransform getScreenTransform() const = 0;
    /// The kind of view.
    virtual int getLayoutType() const = 0;
    /// Tells views apart; small, and given out again when the view is gone.
    virtual int getVisualDescriptor() const = 0;
    /// Panes of one window share it, and with it their selection.
    virtual int getSelDescriptor() const = 0;
    /// The visual descriptors of all views with this selection descriptor.
    virtual std::vector<int> getVIDsFromSID() const = 0;
};

/// What the parts of a document ask the document for. Every answer defaults to that of the layer above, at the top to
/// null or false.
class AbstractGlobalData {
public:
    explicit AbstractGlobalData(AbstractLayer *layer)
        : m_layer(layer)
    {
    }
    virtual ~AbstractGlobalData() = default;

    virtual IKTextEnv *getTextEnv();
    virtual IKDataLayer *getDataLayer();
    virtual drawing::IThemeAgent *getThemeAgent();
    virtual TxIdAllocOperator *getTextIdAllocOperator();
    virtual void *getZavIdAllocator();
    virtual bool getFlag(int key);
    virtual void setFlag(int key, bool value);
    virtual chart::KCT3DSphereModelCacheManager *getSphereModelCache();

    AbstractLayer *layer() const { return m_layer; }

protected:
    AbstractGlobalData *above() const;

private:
    AbstractLayer *m_layer;
};
