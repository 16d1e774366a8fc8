#include "vyn/commands/insert/picture_files.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/drawing/shape_face.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "vyn/commands/dispatch/active_window.h"

namespace {

/// Hands one file to the command that puts pictures on slides.
class OneFile : public zbase::KFakeUnknown<IDataPump> {
public:
    explicit OneFile(const QString &file)
        : m_file(file)
    {
    }
    HRESULT GetData(const WCHAR *name, VARIANT *value) override
    {
        if (toQString(name) != QLatin1String("FileNames"))
            return E_NOTIMPL;
        value->vt = VT_BSTR;
        value->bstrVal = bstrFrom(m_file);
        return S_OK;
    }

private:
    QString m_file;
};

}

HRESULT insertPictureFile(const QString &path)
{
    OneFile argument(path);
    zbase::tv_stdptr<IKShapeRange> made;
    return _DgCmdInsertPicture(&argument, drawingForNewObjects(), made.put());
}
