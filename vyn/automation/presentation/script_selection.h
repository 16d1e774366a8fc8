#pragma once
#include "vyn/application/windows/document/selection.h"

/// What is selected, as scripts see it: ranges of slides, shapes and text.
class ScriptSelection : public KVSelection {
public:
    HRESULT get_SlideRange(vynoldapi::SlideRange **result) override;
    HRESULT get_MasterRange(vynoldapi::GeneralMasterRange **result) override;
    /// Members of a group stand for the whole group here.
    HRESULT get_ShapeRange(vynoldapi::ShapeRange **result) override;
    HRESULT get_ChildShapeRange(vynoldapi::ShapeRange **result) override;
    HRESULT get_TextRange(vynoldapi::TextRange **result) override;
    HRESULT get_CellRange(vynoldapi::CellRange **result) override;
    HRESULT ShapeRange(oldapi::ZavShapeRange **out) override;
    HRESULT ChildShapeRange(oldapi::ZavShapeRange **out) override;
    HRESULT Cut() override;
    HRESULT Copy() override;
    HRESULT Delete() override;
};
