#pragma once
#include "core/app/gallery/colors.h"
#include "core/base/com_object.h"

/// Colours beside those of the theme that somebody chose: kept with the presentation, or by the program for texts.
class KxVynExtraColors : public zbase::KUnknown<IExtraColors, zbase::KMultiThreadModel> {
public:
    enum Owner { Presentation, Application };
    explicit KxVynExtraColors(Owner owner)
        : m_owner(owner)
    {
    }
    /// Speaks for the presentation that is active at the time of each call.
    static IExtraColors *of(Owner owner);

    int Count() override;
    HRESULT Add(const QColor &color) override;
    QColor Item(int index) override;

private:
    Owner m_owner;
};
