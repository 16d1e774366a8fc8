#pragma once
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/automation/slides/page_object.h"

/// How slides come into view in the show, and when the next one follows. Seconds; -2 where several slides differ.
class KVSlideShowTrans : public KCoreObject<vynoldapi::SlideShowTransition> {
    Z_MAP_BEGIN(KVSlideShowTrans)
    Z_ITEM(vynoldapi::SlideShowTransition)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRefs &pages);

    MEMBERS_OF_SlideShowTransition

private:
    template <class T, class Get> HRESULT read(T *result, Get &&get) const;
    template <class Edit, class T> HRESULT edit(const char *method, const T &value, Edit &&edit);

    PageRefs m_pages;
};
