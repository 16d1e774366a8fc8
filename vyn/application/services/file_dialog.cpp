/*
 * Gives scripts a file dialog that they can set up, show and then carry out. The dialog, its
 * filter list and its list of selected items are separate objects that share one Choice, so a
 * change made through one is seen by the others. Show turns the title, start path and filters into
 * shell parameters and stores the chosen paths in the Choice. Execute then opens those paths or
 * saves the active presentation under the first of them, so it needs a successful Show before it.
 */
#include "vyn/application/services/file_dialog.h"

#include "core/api/enums.h"
#include "core/app/dialog/file_dialog.h"
#include "core/base/answer.h"
#include "core/base/list_place.h"
#include "core/base/variant.h"
#include "core/layer/shell_service.h"
#include "core/runtime/file_dialog_parameters.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/io/filters/file_types.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <memory>

using zbase::tv_stdptr;

namespace {

// One line of the file type list. Several patterns in one filter are separated by semicolons, as
// in "*.a;*.b".
struct Filter {
    QString description, patterns;
};

/// What the objects of one dialog have in common.
struct Choice {
    QVector<Filter> filters;
    // Filled by a Show that ended with a choice, and empty before that or after a cancelled one.
    QStringList paths;
};
using Shared = std::shared_ptr<Choice>;

// Holds its own copy of a filter, so it keeps its texts even when the list is later changed or
// cleared.
class DialogFilter : public KCoreObject<oldapi::FileDialogFilter> {
    Z_MAP_BEGIN(DialogFilter)
    Z_ITEM(oldapi::FileDialogFilter)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit DialogFilter(Filter filter)
        : m_filter(std::move(filter))
    {
    }
    HRESULT get_Description(BSTR *result) override { return answer(result, m_filter.description); }
    HRESULT get_Extensions(BSTR *result) override { return answer(result, m_filter.patterns); }

private:
    const Filter m_filter;
};

class DialogFilters : public KMadeItems<oldapi::FileDialogFilters> {
    Z_MAP_BEGIN(DialogFilters)
    Z_ITEM(oldapi::FileDialogFilters)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit DialogFilters(Shared choice)
        : m_choice(std::move(choice))
    {
    }
    HRESULT get_Count(int32_t *result) override { return answer(result, m_choice->filters.size()); }
    HRESULT Item(int32_t index, oldapi::FileDialogFilter **result) override
    {
        // This pointer holds the new object only until the wanted interface has been asked for;
        // the caller gets the reference that QueryInterface adds.
        tv_stdptr<IKCoreObject> item;
        const HRESULT made = result ? makeItem(listPlace(index), item.put()) : E_INVALIDARG;
        return SUCCEEDED(made) ? item->QueryInterface(iidOf<oldapi::FileDialogFilter>(), reinterpret_cast<void **>(result))
                               : made;
    }
    HRESULT Add(BSTR description, BSTR extensions, int32_t position, oldapi::FileDialogFilter **result) override
    {
        // Show joins descriptions and patterns with bars, so a bar within a description would
        // shift all that follows. Extensions may be given with commas and blanks: "*.a, *.b"
        // becomes "*.a;*.b".
        const Filter added { bstrToQString(description).remove(QLatin1Char('|')),
            bstrToQString(extensions).remove(QLatin1Char(' ')).replace(QLatin1Char(','), QLatin1Char(';')) };
        const int count = m_choice->filters.size();
        // Position 0 means at the end; otherwise positions count from 1, up to one past the last.
        // With three filters, 2 inserts at index 1, 4 appends, and 5 is refused. A filter without
        // patterns is refused too.
        if (added.patterns.isEmpty() || position < 0 || position > count + 1)
            return E_INVALIDARG;
        const int index = position ? position - 1 : count;
        m_choice->filters.insert(index, added);
        // Item takes the position as scripts count it, hence the added 1. A caller that passes no
        // result still gets its filter added.
        return result ? Item(index + 1, result) : S_OK;
    }
    HRESULT Delete(int32_t index) override
    {
        if (index < 1 || index > m_choice->filters.size())
            return E_INVALIDARG;
        m_choice->filters.remove(index - 1);
        return S_OK;
    }
    HRESULT Clear() override
    {
        m_choice->filters.clear();
        return S_OK;
    }

protected:
    // Unlike Item and Delete, this counts from 0. Each call makes a new object, so asking twice
    // for the same filter gives two objects with equal texts.
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        if (index < 0 || index >= m_choice->filters.size())
            return E_INVALIDARG;
        auto *item = zbase::KComObject<DialogFilter>::create(m_choice->filters.at(index));
        item->_Create(GetApplication(), GetApplication());
        *out = item;
        return S_OK;
    }

private:
    const Shared m_choice;
};

// Reads the shared paths at each call, so an object fetched before Show also gives what was chosen
// afterwards.
class SelectedItems : public KCoreObject<oldapi::FileDialogSelectedItems> {
    Z_MAP_BEGIN(SelectedItems)
    Z_ITEM(oldapi::FileDialogSelectedItems)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit SelectedItems(Shared choice)
        : m_choice(std::move(choice))
    {
    }
    HRESULT get_Count(int32_t *result) override { return answer(result, m_choice->paths.size()); }
    HRESULT Item(int32_t index, BSTR *result) override
    {
        return index < 1 || index > m_choice->paths.size() ? E_INVALIDARG
                                                           : answer(result, m_choice->paths.at(index - 1));
    }

private:
    const Shared m_choice;
};

class FileDialog : public KCoreObject<oldapi::FileDialog> {
    Z_MAP_BEGIN(FileDialog)
    Z_ITEM(oldapi::FileDialog)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Fills the filter list that scripts find at first and may then change. The shared Choice
    // already exists here, because its member initializer runs before this body.
    FileDialog(KVApplication *application, int type)
        : m_program(application)
        , m_type(type)
    {
        const auto text = [](const char *source) { return QCoreApplication::translate("vyn_vyncore", source); };
        // Offers only formats that can be written and do not count as exports, and leaves before
        // "All Files" is added.
        if (type == oldapi::zavFileDialogSaveAs) {
            for (const FileType &kind : fileTypes()) {
                if (canSaveFormat(kind.format) && !isExportFormat(kind.format))
                    m_choice->filters.append({ text(kind.description), QLatin1Char('*') + QLatin1String(kind.extension) });
            }
            return;
        }
        // A folder picker skips the document types and gets "All Files" alone. The others start
        // with one filter that joins all open patterns, so the default index 1 selects it.
        if (type != oldapi::zavFileDialogFolderPicker) {
            m_choice->filters.append({ text("Common Files"), openPatterns().join(QLatin1Char(';')) });
            for (const FileType *kind : openedTypes())
                m_choice->filters.append({ text(kind->description), kind->patterns().join(QLatin1Char(';')) });
        }
        m_choice->filters.append({ text("All Files"), QStringLiteral("*.*") });
    }

    HRESULT get_DialogType(int32_t *result) override { return answer(result, m_type); }
    HRESULT get_Title(BSTR *result) override { return answer(result, m_title); }
    HRESULT put_Title(BSTR value) override
    {
        m_title = bstrToQString(value);
        return S_OK;
    }
    HRESULT get_InitialFileName(BSTR *result) override { return answer(result, m_start); }
    HRESULT put_InitialFileName(BSTR value) override
    {
        m_start = bstrToQString(value);
        return S_OK;
    }
    // Any value other than 0 switches this on, and it reads back as -1.
    HRESULT get_AllowMultiSelect(BOOL *result) override { return answer(result, m_several ? -1 : 0); }
    HRESULT put_AllowMultiSelect(BOOL value) override
    {
        m_several = value;
        return S_OK;
    }
    HRESULT get_FilterIndex(int32_t *result) override { return answer(result, m_filter); }
    HRESULT put_FilterIndex(int32_t value) override
    {
        // Filters count from 1 here, and an index is accepted only if the list has such a filter
        // at this moment.
        if (value < 1 || value > m_choice->filters.size())
            return E_INVALIDARG;
        m_filter = value;
        return S_OK;
    }
    HRESULT get_Filters(oldapi::FileDialogFilters **result) override { return child<DialogFilters>(result); }
    HRESULT get_SelectedItems(oldapi::FileDialogSelectedItems **result) override { return child<SelectedItems>(result); }
    HRESULT Show(int32_t *result) override;
    HRESULT Execute() override;

private:
    // Makes a new child object at each call and hands it the same Choice. Since that is held by a
    // shared pointer, the child stays usable after the dialog is gone.
    template <class Class, class Face> HRESULT child(Face **result)
    {
        if (!result)
            return E_INVALIDARG;
        auto *made = zbase::KComObject<Class>::create(m_choice);
        made->_Create(GetApplication(), GetApplication());
        *result = made;
        return S_OK;
    }

    KVApplication *const m_program;
    const int32_t m_type;
    const Shared m_choice = std::make_shared<Choice>();
    QString m_title, m_start;
    int32_t m_filter = 1;
    bool m_several = true;
};

// Answers -1 when something was chosen, and 0 when the dialog was cancelled or could not be shown.
HRESULT FileDialog::Show(int32_t *result)
{
    // Cleared before anything can return early, so that Execute cannot act on the choice of an
    // earlier Show.
    m_choice->paths.clear();
    BOOL visible = 0;
    forScripts(m_program)->get_MainWindowVisible(&visible);
    // Asks through shellFor, because the script wants this dialog even if it has switched alerts
    // off.
    const auto shell = shellFor(m_program);
    if (!shell || !visible)
        return answer(result, 0);

    const bool isFolder = m_type == oldapi::zavFileDialogFolderPicker, saves = m_type == oldapi::zavFileDialogSaveAs;
    const QFileInfo start(m_start);
    const bool inFolder = start.isDir();
    QStringList filters;
    // The shell takes one text in which descriptions and patterns alternate: two filters become
    // "A|*.a|B|*.b".
    for (const Filter &filter : qAsConst(m_choice->filters))
        filters << filter.description << filter.patterns;
    KOpenSaveDlgParams::Wishes wishes;
    wishes.title = m_title;
    // An empty start falls back to the default folder from the settings. An existing folder is
    // used whole, with no file name; for anything else, such as "/docs/new.txt", the folder is
    // "/docs" and the name "new.txt".
    wishes.folder = m_start.isEmpty() ? m_program->settings()->text(Setting::DefaultFileLocation) : inFolder ? start.filePath() : start.path();
    if (!m_start.isEmpty() && !inFolder)
        wishes.fileName = start.fileName();
    wishes.filter = filters.join(QLatin1Char('|'));
    wishes.filterIndex = m_filter;
    wishes.options = m_several ? KOpenSaveDlgParams::SeveralFiles : 0;
    KOpenSaveDlgParams parameters;
    saves ? parameters.initSaveParams(wishes) : parameters.initOpenParams(wishes);
    parameters.addString(QStringLiteral("Root"), wishes.folder);
    tv_stdptr<IROStringsMap> answered;
    if (shell->InputBox(isFolder ? FolderBox : saves ? SaveFileBox : OpenFileBox, &parameters, answered.put()) != InputChosen
        || !answered)
        return answer(result, 0);
    // A folder comes back under another key than files do.
    const QString chosen = mapValue(answered.get(), isFolder ? u"PathName" : u"FileNames");
    // A name may hold what stands between several.
    const bool isOne = isFolder || saves || QFileInfo::exists(chosen);
    // For "a.txt;b.txt" the text is split in two, unless a single file of exactly that name
    // exists. A folder or a save target is never split.
    m_choice->paths = isOne ? QStringList(chosen) : chosen.split(QLatin1Char(';'), Qt::SkipEmptyParts);
    // Keeps the filter that the user ended with for the next Show. Text that is no number gives 0,
    // which is raised to 1, the lowest valid index.
    m_filter = qMax(1, mapValue(answered.get(), u"FilterIndex").toInt());
    return answer(result, -1);
}

// Carries out the last choice. Without chosen paths it fails, and the two picker types fail in any
// case, as they only collect paths for the script.
HRESULT FileDialog::Execute()
{
    HRESULT outcome = m_choice->paths.isEmpty() ? E_FAIL : S_OK;
    if (m_type == oldapi::zavFileDialogSaveAs && SUCCEEDED(outcome)) {
        // Saving concerns the active presentation and uses only the first path; with no
        // presentation active it fails.
        tv_stdptr<vynoldapi::_Presentation> active;
        m_program->get_ActivePresentation(active.put());
        return active ? active->SaveAs(zbase::tv_bstr(m_choice->paths.first()).get(), KVariant(), 11, oldapi::zavTriStateMixed) : E_FAIL;
    }
    if (m_type != oldapi::zavFileDialogOpen)
        return E_FAIL;
    for (const QString &path : qAsConst(m_choice->paths)) {
        // One failure does not stop the rest: if the second of three files cannot be opened, the
        // third is still tried. The result is the last failure, or S_OK if there was none.
        const HRESULT opened = m_program->presentations()->openFile(path, VynOpenArgs(), nullptr);
        outcome = FAILED(opened) ? opened : outcome;
    }
    return outcome;
}

}

HRESULT createFileDialog(KVApplication *application, int type, IKCoreObject **out)
{
    // The range check relies on Open being the lowest and FolderPicker the highest of the dialog
    // types.
    if (!out || type < oldapi::zavFileDialogOpen || type > oldapi::zavFileDialogFolderPicker)
        return E_INVALIDARG;
    auto *dialog = zbase::KComObject<FileDialog>::create(application, type);
    dialog->_Create(application, application);
    *out = dialog;
    return S_OK;
}
