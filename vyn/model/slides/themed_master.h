/*
 * Gives masters a theme and text styles by keeping both in a second record, which hangs on the
 * page's own data record. The constructor makes the page record, attaches the master record to it
 * and then puts empty text styles there. Theme and colour scheme are later read and written
 * through that same record.
 */
#pragma once
#include "core/drawing/theme.h"
#include "core/text/text_styles.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide_base_impl.h"

/// What slide master, handout master and notes master share: theme and text styles of their own.
template <class I>
class KThemedMaster : public KSlideBaseImpl<I> {
public:
    int isUsed() override { return 0; }
    // Settled at compile time by the interface that the template is made for; handout and notes
    // masters answer 0.
    int isSlideMaster() override { return std::is_same_v<I, IMaster>; }
    drawing::AbstractShape *findMatchPlaceholder(const Placeholder *wanted, bool) override
    {
        // wanted is dereferenced at once and must not be null. The bool makes no difference here.
        return findMatchingPlaceholder(this, *wanted, PlaceholderSearch::Loose);
    }
    HRESULT getTheme(ITheme **out) override { return handOut(record()->template objectProperty<ITheme>(DKSlideMaster::Theme), out, E_FAIL); }
    HRESULT setTheme(ITheme *theme) override
    {
        const HRESULT hr = record()->setObjectProperty(DKSlideMaster::Theme, theme);
        // Inside an update scope the theme is stored but not announced from here.
        if (!this->m_presentation->isInUpdateScope())
            this->onThemeChanged();
        return hr;
    }
    HRESULT setColorScheme(drawing::ThemeColorScheme *scheme) override
    {
        zbase::tv_stdptr<ITheme> theme;
        // The scheme needs a theme to go into, so a master without one gets a new theme first.
        if (FAILED(getTheme(theme.put()))) {
            this->m_presentation->createTheme(theme.put());
            setTheme(theme.get());
        }
        this->getThemeAgent()->setColorScheme(scheme);
        return S_OK;
    }

protected:
    explicit KThemedMaster(KPresentation *presentation)
        : KSlideBaseImpl<I>(presentation, this->template createRecord<DKSlideDataBase>(presentation))
    {
        // This must come before createTextStyles, which already writes into record().
        const auto record = zbase::adoptPtr(this->template createRecord<DKSlideMaster>(presentation));
        this->m_data->setObjectProperty(DKSlideDataBase::MasterRecord, record.get());
        createTextStyles();
    }

    /// Never null.
    DKSlideMaster *record() { return this->getMasterRecord(); }
    /// Without any formats.
    HRESULT createTextStyles()
    {
        IKDataLayer *layer = this->m_presentation->getDataLayer();
        zbase::tv_stdptr<IUnknown> source;
        zbase::tv_stdptr<IKTextStyles> styles;
        HRESULT hr = _TxCreateStyleSource(layer, source.put(), 1);
        if (SUCCEEDED(hr))
            hr = _TxCreateTextStyles(layer, source.get(), styles.put());
        return SUCCEEDED(hr) ? record()->setObjectProperty(DKSlideMaster::TextStyles, styles.get()) : hr;
    }
};
