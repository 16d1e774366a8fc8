/*
 * Checks whom KVynFilterService::prepare asks about a file and what becomes of the answers, then
 * that lack of memory comes back as a result and not as an exception. Two fake entry points stand
 * in for the modules: they write to s_asked and return what the current row of the table has put
 * into s_binary and s_xml. The rows share these three, so each row sets them anew before it calls
 * prepare.
 */
#include "vyn/io/filters/filter_service.h"

#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "vyn/io/filters/file_types.h"

#include <gtest/gtest.h>

#include <QStringList>

#include <new>

static QStringList s_asked;
static HRESULT s_binary, s_xml;

static HRESULT binary(uint32_t, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *, IKPrepared **)
{
    s_asked.append("binary");
    return s_binary;
}

static HRESULT xml(uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *, IKPrepared **)
{
    // The low byte of the id goes into the record, so a row also checks for which type the module
    // was asked: a.PPSX gives xml5, a.pptx xml1.
    s_asked.append("xml" + QString::number(id & 0xFF));
    return s_xml;
}

TEST(FilterService, asksWhomTheNameSpeaksForAndThenTheOthers)
{
    zbase::registerBuiltinModule(QStringLiteral("pptreader"), { zbase::moduleEntry("filterpluginImportPrepare", binary) });
    zbase::registerBuiltinModule(QStringLiteral("pptxrw"), { zbase::moduleEntry("filterpluginImportPrepare", xml) });
    // Only NotHandled passes the file on. In the fourth row xml declines and the password error of
    // binary is the result; in the fifth IoStoppedByUser ends the search, though binary would have
    // said S_OK. When both decline, the result is IoUnknownFormat.
    const struct {
        const char *name;
        HRESULT binary, xml, result;
        const char *asked;
    } cases[] = {
        { "a.ppt", S_OK, S_OK, S_OK, "binary" },
        { "a.PPSX", S_OK, S_OK, S_OK, "xml5" },
        { "a.ppt", NotHandled, S_OK, S_OK, "binary xml1" },
        { "a.pptx", IoPasswordNeeded, NotHandled, IoPasswordNeeded, "xml1 binary" },
        { "a.pptx", S_OK, IoStoppedByUser, IoStoppedByUser, "xml1" },
        { "a", NotHandled, NotHandled, IoUnknownFormat, "xml1 binary" },
    };
    for (const auto &c : cases) {
        s_asked.clear();
        s_binary = c.binary;
        s_xml = c.xml;
        tagFILTERMEDIUM file;
        file.kind = MediumFile;
        file.name = bstrFrom(QString(c.name));
        const KFilterMediumGuardian guardian(file);
        EXPECT_EQ(c.result, KVynFilterService::prepare(KVynFilterService::readersFor(&file), &file, nullptr, nullptr).result);
        EXPECT_EQ(c.asked, s_asked.join(' ').toStdString()) << c.name;
    }
    zbase::registerBuiltinModule(QStringLiteral("pptreader"), {});
    zbase::registerBuiltinModule(QStringLiteral("pptxrw"), {});
}

TEST(FilterService, filesThatWantTooMuchMemoryEndNothingElse)
{
    struct Endless final : zbase::KUnknown<IKPrepared> {
        HRESULT fillSome(IUnknown *, double) override { throw std::bad_alloc(); }
        HRESULT fill(IUnknown *, IKFilterEventNotify *) override { throw std::bad_alloc(); }
    };
    const PreparedFile file { S_OK, 0, zbase::adoptPtr<IKPrepared>(new Endless) };
    EXPECT_EQ(E_OUTOFMEMORY, file.fillSome(nullptr, 1));
    EXPECT_EQ(E_OUTOFMEMORY, file.fill(nullptr, nullptr));
    const FileType *type = &fileTypes().front();
    // Throws before there is any content, so the error can only come back in PreparedFile::result.
    const FilterReader reader { type, [](uint32_t, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *, IKPrepared **) -> HRESULT { throw std::bad_alloc(); }, nullptr };
    const tagFILTERMEDIUM medium;
    EXPECT_EQ(E_OUTOFMEMORY, KVynFilterService::prepare({ reader }, &medium, nullptr, nullptr).result);
}
