#pragma once
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/records/comments.h"

/// The comments on a slide, counted from 1.
class KVComments : public KNumberedItems<vynoldapi::Comments> {
    Z_MAP_BEGIN(KVComments)
    Z_ITEM(vynoldapi::Comments)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The parent is the slide's automation object.
    void init(IKCoreObject *parent, const PageRef &slide);

    MEMBERS_OF_Comments

private:
    HRESULT wrap(IComment *comment, vynoldapi::Comment **result);
    PageRef m_slide;
};

class KVComment : public KCoreObject<vynoldapi::Comment> {
    Z_MAP_BEGIN(KVComment)
    Z_ITEM(vynoldapi::Comment)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &slide, IComment *comment);
    const IComment *record() const { return m_comment.get(); }

    MEMBERS_OF_Comment

private:
    /// Null once it was deleted.
    IComment *comment() const;
    /// For looking: a deleted one still knows all that it said.
    IComment *known() const;
    HRESULT text(BSTR *result, const WCHAR *(IComment::*get)()) const;

    PageRef m_slide;
    zbase::tv_stdptr<IComment> m_comment;
};

HRESULT createComments(IKCoreObject *parent, const PageRef &slide, vynoldapi::Comments **out);
