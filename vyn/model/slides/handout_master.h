/*
 * A kind of master page that adds one integer that can be read and set.
 */
#pragma once
#include "vyn/model/slides/slide_base.h"

struct IHandoutMaster : IMasterBase {
    virtual int handoutValue() = 0;
    virtual HRESULT setHandoutValue(int value) = 0;
};
Z_IID(IHandoutMaster, "C46DB83A-94D8-4F1C-886E-A7B20DB47B9E")
