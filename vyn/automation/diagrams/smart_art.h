#pragma once
// Diagrams as scripts see them. Each change lays the diagram out anew and is one undo step.
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/diagrams.h"

#include "core/drawing/group_shape.h"

/// A new object in `out`.
template <class Object, class I, class... Arguments>
HRESULT makeDiagramObject(I **out, const Arguments &...arguments)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(arguments...);
    *out = object;
    return S_OK;
}

/// Holds the shape that stands for the diagram; everything fails once it is none any more.
template <class Base>
class KDiagramObject : public Base {
public:
    void init(IKCoreObject *parent, drawing::GroupShape *group)
    {
        m_group = group;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    BOOL IsObjectValid() override { return group() != nullptr; }

protected:
    drawing::GroupShape *group() const
    {
        return documentOf(m_group.get()) && (m_group.get()->hasSmartArt() || m_group.get()->hasDiagram()) ? m_group.get() : nullptr;
    }
    /// change: bool (Diagram &). False: nothing is changed, and the call fails.
    template <class Change, class... Arguments>
    HRESULT change(const ApiMember &member, Change &&change, const Arguments &...arguments)
    {
        return apiCall(
            this, group() ? documentOf(group()) : nullptr, member,
            [&] {
                drawing::smartart::Diagram diagram(group());
                return diagram.isValid() && change(diagram) && diagram.apply() ? S_OK : E_FAIL;
            },
            arguments...);
    }

private:
    ObjectRef<drawing::GroupShape> m_group;
};

class KVSmartArt : public KDiagramObject<KCoreObject<vynoldapi::SmartArt>> {
    Z_MAP_BEGIN(KVSmartArt)
    Z_ITEM(vynoldapi::SmartArt)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(vynoldapi::SmartArtLook *, Layout)
    Z_GETTER(vynoldapi::SmartArtLook *, Color)
    Z_GETTER(vynoldapi::SmartArtLook *, QuickStyle)
    HRESULT SetLayout(VARIANT layout) override;
    HRESULT SetColor(VARIANT colors) override;
    HRESULT SetQuickStyle(VARIANT style) override;
    Z_PROPERTY(oldapi::ZavTriState, Reverse)
    Z_GETTER(vynoldapi::SmartArtNodes *, Nodes)
    Z_GETTER(vynoldapi::SmartArtNodes *, AllNodes)
    HRESULT Reset() override;

private:
    using Member = drawing::smartart::Element drawing::smartart::Diagram::*;
    HRESULT look(Member member, vynoldapi::SmartArtLook **result);
    HRESULT setLook(const char *method, Member member, const std::vector<drawing::smartart::CatalogueEntry> &list, VARIANT value);
};

class KVSmartArtNode : public KDiagramObject<KCoreObject<vynoldapi::SmartArtNode>> {
    Z_MAP_BEGIN(KVSmartArtNode)
    Z_ITEM(vynoldapi::SmartArtNode)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::GroupShape *group, const QString &id);
    Z_PROPERTY(BSTR, Text)
    Z_GETTER(int32_t, Level)
    Z_GETTER(vynoldapi::SmartArtNodes *, Nodes)
    Z_GETTER(vynoldapi::SmartArtNode *, ParentNode)
    Z_GETTER(vynoldapi::Shape *, Shape)
    Z_GETTER(vynoldapi::ShapeRange *, Shapes)
    Z_GETTER(oldapi::ZavTextFrame2 *, TextFrame2)
    HRESULT AddNode(oldapi::VySmartArtNodePosition position, vynoldapi::SmartArtNode **result) override;
    HRESULT Delete() override;
    HRESULT Promote() override;
    HRESULT Demote() override;
    HRESULT ReorderUp() override;
    HRESULT ReorderDown() override;

private:
    using Edit = QString (drawing::smartart::DataModel::*)(const QString &);
    HRESULT edit(const char *method, Edit edit);
    QString m_id;
};

/// The points below one, or all of the diagram; as they are when somebody asks.
class KVSmartArtNodes : public KDiagramObject<KMadeItems<vynoldapi::SmartArtNodes>> {
    Z_MAP_BEGIN(KVSmartArtNodes)
    Z_ITEM(vynoldapi::SmartArtNodes)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// A null id: those of the first level.
    void init(IKCoreObject *parent, drawing::GroupShape *group, const QString &above, bool all);
    Z_GETTER(int32_t, Count)
    HRESULT Item(int32_t index, vynoldapi::SmartArtNode **result) override;
    HRESULT Add(vynoldapi::SmartArtNode **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    QStringList ids() const;
    QString m_above;
    bool m_all = false;
};

class KVSmartArtLook : public KCoreObject<vynoldapi::SmartArtLook> {
    Z_MAP_BEGIN(KVSmartArtLook)
    Z_ITEM(vynoldapi::SmartArtLook)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const drawing::smartart::CatalogueEntry &entry);
    const QString &id() const { return m_entry.id; }
    Z_GETTER(BSTR, Name)
    Z_GETTER(BSTR, Description)
    Z_GETTER(BSTR, Category)
    Z_GETTER(BSTR, Id)

private:
    drawing::smartart::CatalogueEntry m_entry;
};

class KVSmartArtLooks : public KMadeItems<vynoldapi::SmartArtLooks> {
    Z_MAP_BEGIN(KVSmartArtLooks)
    Z_ITEM(vynoldapi::SmartArtLooks)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const std::vector<drawing::smartart::CatalogueEntry> &list);
    Z_GETTER(int32_t, Count)
    HRESULT Item(VARIANT index, vynoldapi::SmartArtLook **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    const std::vector<drawing::smartart::CatalogueEntry> *m_list = nullptr;
};

/// By a number, a name, an id or an object; null when there is none.
const drawing::smartart::CatalogueEntry *diagramLookOf(
    const std::vector<drawing::smartart::CatalogueEntry> &list, const VARIANT &which);
HRESULT createSmartArtLooks(
    IKCoreObject *parent, const std::vector<drawing::smartart::CatalogueEntry> &list, IKCoreObject **out);
