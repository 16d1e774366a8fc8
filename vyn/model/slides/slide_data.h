#pragma once
// The records behind slides, masters and layouts. What a property means is told by its name; the kinds of slides read
// and write them.
#include "core/store/atom.h"

/// Record of slide masters, handout master and notes master, and the first part of all other kinds.
class DKSlideDataBase : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Property {
        SlideId,
        Name,
        LayoutType,
        FollowId, ///< 0: follows nothing
        Unused4,
        Unused5,
        ColorScheme, ///< IColorSchemeData
        MasterRecord, ///< DKSlideMaster
        Unused8,
        HeaderFooter, ///< DKHeaderFooter
        DisplayMasterShapes,
        CanvasHost,
        Unused12,
        Unused13,
        Deleted,
        Unused15,
        OleEventHandlers,
        Unused17,
        Unused18,
        ThemeOverride,
        SchemeColorMapping,
        BasePropertyCount
    };

    DKSlideDataBase();

protected:
    explicit DKSlideDataBase(const KPropertySchema &schema)
        : KDTDAtom(schema)
    {
    }
};

/// Record of normal slides and layouts.
class DKNormalSlideData : public DKSlideDataBase {
public:
    enum Property { Extension = BasePropertyCount, Comments, ValueA, ValueB, ValueC, NotesPage, Tags, Hidden };

    DKNormalSlideData();
};

/// The record of a view layer: that of a slide, and six settings.
class DKViewDataBase : public DKSlideDataBase {
public:
    enum Property { Value21 = BasePropertyCount, Value22, Value23, Value24, Value25, Value26 };

    DKViewDataBase();
};

/// The design data of a slide master.
class DKSlideMaster : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    enum Property {
        Unused0,
        Unused1,
        Preserved, ///< stays when no slide uses it
        TextStyles, ///< IKTextStyles
        Name, ///< of a master without theme
        Theme,
        Tags
    };

    DKSlideMaster();
};
