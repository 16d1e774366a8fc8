#pragma once
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/named_show_info.h"
#include "vyn/api/interfaces/show.h"

class KVPresentation;
struct INamedSlideShow;
struct ISlideShowSettings;

/// The custom shows of a presentation. Asks the document anew each time.
class KVNamedSlideShows : public KNumberedItems<vynoldapi::NamedSlideShows> {
    Z_MAP_BEGIN(KVNamedSlideShows)
    Z_ITEM(vynoldapi::NamedSlideShows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, KVPresentation *presentation);
    void _OnDestroy() override { m_presentation = nullptr; }

    MEMBERS_OF_NamedSlideShows

private:
    HRESULT wrap(INamedSlideShow *show, vynoldapi::NamedSlideShow **result);
    KVPresentation *m_presentation = nullptr; ///< above it in the tree; null once that is closed
};

class KVNamedSlideShow : public KCoreObject<vynoldapi::NamedSlideShow>, public IKNamedSlideShowInfo {
    Z_MAP_BEGIN(KVNamedSlideShow)
    Z_ITEM(vynoldapi::NamedSlideShow)
    Z_ITEM(IKNamedSlideShowInfo)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, KVPresentation *presentation, INamedSlideShow *show);
    void _OnDestroy() override { m_presentation = nullptr; }

    MEMBERS_OF_NamedSlideShow
    HRESULT GetNamedSlideShow(const GUID &id, void **out) override;

private:
    /// Somebody may have deleted it meanwhile.
    bool isInDocument() const;
    /// Those of slides that still exist: deleted ones stay for undo.
    std::vector<int> places() const;
    /// The settings of the show name it: it is what people will see.
    bool isChosen(ISlideShowSettings *settings) const;
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments);

    KVPresentation *m_presentation = nullptr; ///< above it in the tree; null once that is closed
    zbase::tv_stdptr<INamedSlideShow> m_show;
};
