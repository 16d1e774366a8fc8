#pragma once
#include "vyn/api/interfaces/animation.h"
#include "vyn/automation/slides/page_object.h"

/// How the videos and sounds among the shapes play. They answer together; -2 where they differ.
class KVynPlaySettings : public KCoreObject<vynoldapi::PlaySettings> {
    Z_MAP_BEGIN(KVynPlaySettings)
    Z_ITEM(vynoldapi::PlaySettings)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &page, const std::vector<unsigned> &shapes);

    MEMBERS_OF_PlaySettings

private:
    std::vector<drawing::AbstractShape *> media() const;
    template <class T, class Get> HRESULT read(T *result, Get &&get) const;
    enum class Others { Stay, Go };
    /// edit: (KMovieInformation &). others: effects of the same shapes.
    template <class T, class Edit> HRESULT change(const char *method, T value, Edit &&edit, Others others = Others::Stay);

    PageRef m_page;
    std::vector<unsigned> m_shapes;
};
