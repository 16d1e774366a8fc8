#pragma once
// Diagrams as scripts see them. Each change lays the diagram out anew and is one undo step.
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/made_items.h"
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
    MEMBERS_OF_SmartArt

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
    MEMBERS_OF_SmartArtNode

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
    MEMBERS_OF_SmartArtNodes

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
    MEMBERS_OF_SmartArtLook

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
    MEMBERS_OF_SmartArtLooks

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
