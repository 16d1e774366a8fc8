#pragma once
// Diagrams as older scripts know them: a root, and nodes that lie beside and below each other.
#include "core/api/shape_formats.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/diagrams/smart_art.h"

class KVynDiagram : public KDiagramObject<KCoreObject<oldapi::_ZavDiagram>> {
    Z_MAP_BEGIN(KVynDiagram)
    Z_ITEM(oldapi::_ZavDiagram)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF__ZavDiagram
};

class KVynDiagramNode : public KDiagramObject<KCoreObject<oldapi::_ZavDiagramNode>> {
    Z_MAP_BEGIN(KVynDiagramNode)
    Z_ITEM(oldapi::_ZavDiagramNode)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using Node = oldapi::_ZavDiagramNode;

    void init(IKCoreObject *parent, drawing::GroupShape *group, const QString &id);
    const QString &id() const { return m_id; }

    HRESULT _AddNode(oldapi::ZavRelativeNodePosition position, oldapi::ZavDiagramNodeType type, Node **result) override;
    HRESULT Delete() override;
    HRESULT _MoveNode(Node *target, oldapi::ZavRelativeNodePosition position) override;
    /// Takes the place of the target, which goes.
    HRESULT _ReplaceNode(Node *target) override;
    /// Without the children, only the points change places.
    HRESULT _SwapNode(Node *target, BOOL swapChildren) override;
    HRESULT _CloneNode(BOOL, Node *, oldapi::ZavRelativeNodePosition, Node **) override { return E_NOTIMPL; }
    HRESULT _TransferChildren(Node *receiver) override;
    HRESULT _NextNode(Node **result) override { return beside(1, result); }
    HRESULT _PrevNode(Node **result) override { return beside(-1, result); }
    HRESULT _AboveNode(Node **result) override;
    HRESULT _UnderNode(Node **result) override;
    HRESULT _MoveToSubNode(Node *target) override;
    Z_GETTER(oldapi::_ZavDiagramNodeChildren *, _Children)
    Z_GETTER(oldapi::ZavShape *, _Shape)
    Z_GETTER(oldapi::_ZavDiagram *, _Diagram)
    Z_PROPERTY(oldapi::ZavOrgChartLayoutType, Layout)
    HRESULT HasNodeText(int32_t *result) override;
    HRESULT GetFontSize(int32_t *result) override;
    HRESULT SetFontSize(int32_t size) override;
    HRESULT GetOriginSize(int32_t *width, int32_t *height) override;
    HRESULT SetOriginSize(int32_t width, int32_t height) override;
    HRESULT GetOriginFontSize(int32_t *result) override;
    HRESULT SetOriginFontSize(int32_t size) override;
    HRESULT GetTextHintEnable(int32_t *result) override;
    HRESULT SetTextHintEnable(int32_t flag) override;

private:
    drawing::AbstractShape *shape() const;
    // isKept: boxes of old diagrams alone have it.
    /// read: void (const NodeText &)
    template <class Read>
    HRESULT readText(int32_t *result, bool isKept, Read &&read);
    /// change: HRESULT (NodeText &)
    template <class Change, class... Arguments>
    HRESULT changeText(const char *method, bool isKept, Change &&change, const Arguments &...arguments);
    HRESULT beside(int step, Node **result);
    /// change: bool (DataModel &, const QString &other). The other one belongs to the same diagram.
    template <class Change>
    HRESULT with(const char *method, Node *other, Change &&change);

    QString m_id;
};

class KVynDiagramNodeChildren : public KDiagramObject<KMadeItems<oldapi::_ZavDiagramNodeChildren>> {
    Z_MAP_BEGIN(KVynDiagramNodeChildren)
    Z_ITEM(oldapi::_ZavDiagramNodeChildren)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using Node = oldapi::_ZavDiagramNode;

    /// A null id: the first level.
    void init(IKCoreObject *parent, drawing::GroupShape *group, const QString &above);

    Z_GETTER(int32_t, Count)
    HRESULT _Item(VARIANT index, Node **result) override;
    /// Before the child with that number; without one, behind the others.
    HRESULT _AddNode(VARIANT index, oldapi::ZavDiagramNodeType type, Node **result) override;
    Z_GETTER(Node *, _FirstChild)
    Z_GETTER(Node *, _LastChild)
    HRESULT SelectAll() override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    QStringList ids() const;
    QString m_above;
};

HRESULT createDiagram(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::_ZavDiagram **out);
/// Of a shape in a diagram that shows a point.
HRESULT createDiagramNode(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::_ZavDiagramNode **out);
