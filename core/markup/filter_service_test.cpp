/*
 * Checks which formats the filter service asks, and in what order, against a small module made of
 * the functions below. The module hands out three entries by name; its format check notes each id
 * in `asked` and replies from `answers`. The test sets both anew for each case, then compares the
 * result, the filter and the ids asked. At the end it creates filters by name, in directions that
 * were registered and in others.
 */
#include "core/markup/filter_service.h"

#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/ptr.h"

#include <gtest/gtest.h>

#include <map>

namespace {

constexpr uint32_t kShow = 0xFFF00001, kOld = 0x20200001, kOdf = 0xFFF0000F;

std::map<uint32_t, HRESULT> answers; // of the format tests
std::vector<uint32_t> asked;

HRESULT registerFormats(IKFormatRegistrar *registrar)
{
    // The order counts: the cases without a fitting name expect Old to be asked before Show.
    registrar->registerFormat(kOld, u"Old", FilterOpen, 14, u"*.ppt", u"", 0);
    registrar->registerFormat(kShow, u"Show", FilterOpen | FilterSave, 14, u"*.pptx; *.ppsx", u"", 0);
    registrar->registerFormat(kOdf, u"Odf", FilterOpen, 14, u"*.odp", u"", 0);
    return registrar->registerFormat(1, u"Text", 7, 4, u"CF_UNICODETEXT", u"", 0);
}

HRESULT formatCorrect(tagFILTERMEDIUM *, ZVALUE, uint32_t *id)
{
    // Noted before the answer, so refusals show in the sequence as well. Ids without an entry in
    // `answers` get E_FAIL.
    asked.push_back(*id);
    return answers.count(*id) ? answers[*id] : E_FAIL;
}

// Gives back the low byte of the id, so that run() shows what arrived: 0xFFF00001 gives 1.
HRESULT import(uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *, IUnknown *) { return HRESULT(id & 0xFF); }

class Module final : public zbase::KUnknown<IKModule> {
    HRESULT getProcAddress(const char *name, void **entry) override
    {
        const std::map<std::string, void *> entries { { "filterpluginRegister",
                                                          reinterpret_cast<void *>(registerFormats) },
            { "filterpluginFormatCorrect", reinterpret_cast<void *>(formatCorrect) },
            { "filterpluginBuiltinImport", reinterpret_cast<void *>(import) } };
        const auto at = entries.find(name);
        if (at == entries.end())
            return E_FAIL;
        *entry = at->second;
        return S_OK;
    }
};

}

TEST(FilterService, asksTheFormatOfTheNameFirst)
{
    const auto module = zbase::adoptPtr<IKModule>(new Module);
    zbase::tv_stdptr<IKFilterService> service;
    ASSERT_EQ(S_OK, _zav_CreateFilterService(module.get(), u"test", service.put()));
    // A fitting extension, in capitals too, has its format asked first, and Old isn't asked though
    // it would accept. With .txt no pattern fits: Old and Show are tried in turn, but not Odf,
    // even when it would say yes. A needed password ends the search at once, before Show could
    // accept.
    const struct {
        const char16_t *file;
        std::map<uint32_t, HRESULT> answers;
        HRESULT result;
        std::vector<uint32_t> asked;
    } cases[] = {
        { u"/a/b.PPSX", { { kShow, S_OK }, { kOld, S_OK } }, S_OK, { kShow } },
        { u"/a/b.odp", { { kOdf, S_OK } }, S_OK, { kOdf } },
        { u"/a/b.txt", { { kShow, S_OK } }, S_OK, { kOld, kShow } },
        { u"/a/b.txt", { { kOdf, S_OK } }, IoUnknownFormat, { kOld, kShow } },
        { u"/a/b.txt", { { kOld, IoPasswordNeeded }, { kShow, S_OK } }, IoPasswordNeeded, { kOld } },
    };
    for (const auto &c : cases) {
        answers = c.answers;
        asked.clear();
        tagFILTERMEDIUM medium;
        medium.kind = MediumFile;
        medium.name = SysAllocString(c.file);
        zbase::tv_stdptr<IKFilter> filter;
        EXPECT_EQ(c.result, service->detectFilter(&medium, nullptr, filter.put()))
            << QString::fromUtf16(c.file).toStdString();
        // A filter comes with S_OK and must be absent otherwise.
        EXPECT_EQ(c.result == S_OK, bool(filter));
        EXPECT_EQ(c.asked, asked);
        SysFreeString(medium.name);
    }

    zbase::tv_stdptr<IKFilter> filter;
    // Old was registered for opening alone, so there is no filter to save with.
    EXPECT_EQ(IoUnknownFormat, service->createFilter(u"Old", MediumFile, FilterSave, filter.put()));
    // Show was registered with 3, open and save; 5, clipboard and open, asks for more than that.
    EXPECT_EQ(IoUnknownFormat, service->createClipboardFilter(u"Show", FilterClipboard | FilterOpen, filter.put()));
    ASSERT_EQ(S_OK, service->createFilter(u"Show", MediumFile, FilterOpen, filter.put()));
    EXPECT_EQ(HRESULT(kShow & 0xFF), filter->run(nullptr, nullptr, nullptr, 0));
}
