#pragma once
#include "core/base/types.h"
#include "vyn/model/shapes/placeholder.h"

#include <QString>

struct IHandoutMaster;
struct IMaster;
struct INotesMaster;
struct IPresentation;
struct ISlideLayout;
struct IStream;
struct IUnknown;

/// Tells the reader of files which object to make out of which file, and where it goes.
struct CreateVynObjectParam {
    enum Kind { SlideMaster = 1, SlideLayout = 2, NotesMaster = 3, HandoutMaster = 4, Theme = 5 };

    QString path;
    IUnknown *presentation = nullptr; ///< answers IPresentation
    // Who gets the layout or the theme; not counted.
    IMaster *master = nullptr;
    INotesMaster *notesMaster = nullptr;
    IHandoutMaster *handoutMaster = nullptr;
    int index = -1; ///< among the masters, or among the layouts of all masters
    int objectKind = 0;
    IStream *stream = nullptr; ///< the same file, when somebody has it open
};

/// The slide that the default objects are made for. Twips.
constexpr float DefaultObjectWidth = 19200, DefaultObjectHeight = 10800;

/// Makes the masters and layouts that people expect in a new presentation, out of the files that come with the program.
/// Everything fails when the module that reads them is missing.
class KVynObjectCreator {
public:
    /// Fills an empty presentation.
    static HRESULT newDefaultBlankDocument(IPresentation *presentation);

    // In the presentation already; out may be null.
    static HRESULT defaultSlideMaster(IPresentation *presentation, IMaster **out);
    static HRESULT newDefaultNotesMaster(IPresentation *presentation, INotesMaster **out);
    static HRESULT newDefaultHandoutMaster(IPresentation *presentation, IHandoutMaster **out);
    /// type 1 to 36; position among the master's layouts. Takes over the master's header and footer.
    static HRESULT newDefaultSlideLayout(IMaster *master, int position, int type, ISlideLayout **out);

    // What a master lacks comes from the default one, at the end of its shapes.
    static HRESULT addMasterPlaceholder(IMaster *master, PlaceholderType type);
    static HRESULT addNotesMasterPlaceholder(INotesMaster *master, PlaceholderType type);
    static HRESULT addHandoutMasterPlaceholder(IHandoutMaster *master, PlaceholderType type);
};
