/*
 * Extends the common interface of masters by text styles, the id of what this one follows, a
 * number to set and the first design.
 */
#pragma once
#include "vyn/model/slides/slide_base.h"

struct IDesign;
struct IKTextStyles;

/// What the notes pages follow.
struct INotesMaster : IMasterBase {
    virtual HRESULT getTextStyles(IKTextStyles **out) = 0;
    virtual HRESULT setFollowId(int id) = 0;
    virtual int getFollowId() = 0;
    virtual int notesValue() = 0;
    virtual HRESULT setNotesValue(int value) = 0;
    virtual IDesign *firstDesign() = 0;
};
Z_IID(INotesMaster, "51B79655-42F8-45BD-A27C-A143F82CF609")
