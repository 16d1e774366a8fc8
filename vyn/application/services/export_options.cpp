/*
 * Lets scripts choose what readers of exported PDF and OFD files may do. Both option objects share
 * one template, which keeps nothing itself: every getter decodes a single number from the
 * settings, and every setter writes that number back with bits added or removed. The bits name
 * what is withheld, so each truth value is turned round on its way in and out. The OFD object adds
 * font embedding, which has a setting of its own.
 */
#include "vyn/application/services/export_options.h"

#include "core/paint/pdf_generator.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/print.h"
#include "vyn/api/interfaces/settings.h"

using Withheld = zpt::CommonGenerator::Withheld;

namespace {

/// By the number of the permission.
constexpr int kWithheld[] = { Withheld::FillingForms, Withheld::ArrangingPages, Withheld::Annotating, Withheld::Changing };

constexpr VARIANT_BOOL truth(bool on)
{
    return on ? VARIANT_TRUE : VARIANT_FALSE;
}

template <class I> class RightsObject : public KCoreObject<I> {
public:
    RightsObject(IKSettings *settings, Setting::Id rights)
        : m_settings(settings)
        , m_rights(rights)
    {
    }

    HRESULT get_Permission(int32_t index, VARIANT_BOOL *result) override
    {
        // Scripts count permissions from 1 while the table starts at 0: index 3 reads
        // kWithheld[2], Annotating.
        if (!result || index < 1 || index > 4)
            return E_INVALIDARG;
        *result = truth(!(rights() & kWithheld[index - 1]));
        return S_OK;
    }
    HRESULT put_Permission(int32_t index, VARIANT_BOOL value) override
    {
        // An index outside 1 to 4 selects no bits, so the stored number is written back as it was.
        return withhold(index < 1 || index > 4 ? 0 : kWithheld[index - 1], !value);
    }
    // Two bits make one scale: 1 while Printing is withheld, whatever the other bit says, 2 while
    // only GoodPrinting is, and 3 while neither is.
    HRESULT get_PrintPermission(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = rights() & Withheld::Printing ? 1 : rights() & Withheld::GoodPrinting ? 2 : 3;
        return S_OK;
    }
    HRESULT put_PrintPermission(int32_t value) override
    {
        // A value of 3 clears both bits, and 2 clears Printing but sets GoodPrinting. Any other
        // value sets both and reads back as 1.
        withhold(Withheld::Printing, value != 2 && value != 3);
        return withhold(Withheld::GoodPrinting, value != 3);
    }
    HRESULT get_ExtraPermission(VARIANT_BOOL *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = truth(!(rights() & Withheld::Copying));
        return S_OK;
    }
    HRESULT put_ExtraPermission(VARIANT_BOOL value) override { return withhold(Withheld::Copying, !value); }

protected:
    int rights() const { return m_settings->number(m_rights); }
    // Changes just the given bits and keeps the rest. Here `on` means forbidden, which is why the
    // setters pass the negated permission.
    HRESULT withhold(int bits, bool on)
    {
        return m_settings->SetValue(m_rights, on ? rights() | bits : rights() & ~bits);
    }
    IKSettings *m_settings;

private:
    const Setting::Id m_rights;
};

class KPdfExportOptions : public RightsObject<vynoldapi::PdfExportOptions> {
    Z_MAP_BEGIN(KPdfExportOptions)
    Z_ITEM(vynoldapi::PdfExportOptions)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KPdfExportOptions(IKSettings *settings)
        : RightsObject(settings, Setting::PdfRights)
    {
    }
};

class KOfdExportOptions : public RightsObject<vynoldapi::OfdExportOptions> {
    // Answers to the PDF interface as well, so callers that know only that one can set rights
    // here; they still land in OfdRights.
    Z_MAP_BEGIN(KOfdExportOptions)
    Z_ITEM(vynoldapi::OfdExportOptions)
    Z_ITEM(vynoldapi::PdfExportOptions)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KOfdExportOptions(IKSettings *settings)
        : RightsObject(settings, Setting::OfdRights)
    {
    }
    HRESULT get_EmbedFont(VARIANT_BOOL *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = VARIANT_BOOL(m_settings->number(Setting::OfdEmbedFont));
        return S_OK;
    }
    HRESULT put_EmbedFont(VARIANT_BOOL value) override { return m_settings->SetValue(Setting::OfdEmbedFont, value); }
};

template <class Object> HRESULT create(IKSettings *settings, IKCoreObject **out)
{
    if (!out || !settings)
        return E_INVALIDARG;
    *out = zbase::KComObject<Object>::create(settings);
    return S_OK;
}

}

HRESULT createPdfExportOptions(IKSettings *settings, IKCoreObject **out)
{
    return create<KPdfExportOptions>(settings, out);
}

HRESULT createOfdExportOptions(IKSettings *settings, IKCoreObject **out)
{
    return create<KOfdExportOptions>(settings, out);
}
