#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/automation/shapes/formats/color_format.h"

class KVPresentation;
struct ISlideShowSettings;

/// How the show of a presentation runs, for scripts and dialogs. Keeps nothing itself: what it tells stands in the
/// document, or in the program's settings for what concerns this computer.
class KVSlideShowSettings : public KCoreObject<vynoldapi::SlideShowSettings> {
    Z_MAP_BEGIN(KVSlideShowSettings)
    Z_ITEM(vynoldapi::SlideShowSettings)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVPresentation *presentation);
    void _OnDestroy() override { m_presentation = nullptr; }

    MEMBERS_OF_SlideShowSettings

private:
    /// Null when the document has none, unless they are made.
    zbase::tv_stdptr<ISlideShowSettings> record(bool make = false) const;
    int slideOffset() const;
    template <class T>
    HRESULT read(T *result, HRESULT (ISlideShowSettings::*get)(int *), int standard, int offset = 0) const;
    template <class Change, class T> HRESULT change(const char *method, Change &&change, const T &value);
    HRESULT changeFlag(const char *method, HRESULT (ISlideShowSettings::*get)(int *),
        HRESULT (ISlideShowSettings::*set)(int), oldapi::ZavTriState value, bool inverted = false);

    KVPresentation *m_presentation = nullptr; ///< the parent
};
