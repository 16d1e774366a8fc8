/*
 * Inserts a picture file by handing its path to the drawing layer's picture command, aimed at the
 * drawing that receives new objects.
 */
#include "vyn/commands/insert/picture_files.h"

#include "core/drawing/shape_face.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/commands/dispatch/active_window.h"

HRESULT insertPictureFile(const QString &path)
{
    CommandValue file(path);
    zbase::tv_stdptr<IKShapeRange> made;
    return _DgCmdInsertPicture(&file, drawingForNewObjects(), made.put());
}
