#pragma once
// Binary presentations are trees of records. Everything here is a view into bytes that someone else keeps.
#include <QByteArray>
#include <QString>

#include <cstring>
#include <vector>

namespace ppt {

/// Long lists cost a Budget, as files may lead to them again and again.
constexpr size_t kRecordsOfStep = 100;

/// Reads little-endian numbers one after the other; past the end they are 0.
class Cursor {
public:
    Cursor(const char *data, int size)
        : m_data(data)
        , m_left(size)
    {
    }

    template <class T> T read()
    {
        T value {};
        if (m_left >= int(sizeof(T)))
            memcpy(&value, m_data, sizeof(T));
        skip(int(sizeof(T)));
        return value;
    }
    int32_t i32() { return read<int32_t>(); }
    uint32_t u32() { return read<uint32_t>(); }
    int i16() { return read<int16_t>(); }
    int u16() { return read<uint16_t>(); }
    int u8() { return read<uint8_t>(); }
    /// The size of what follows, never more than there is.
    int length()
    {
        const uint32_t wanted = u32(); // by itself: what is left counts behind it
        return int(qMin(wanted, uint32_t(m_left)));
    }

    const char *data() const { return m_data; }
    int left() const { return m_left; }
    void skip(int count)
    {
        count = qBound(0, count, m_left);
        m_data += count;
        m_left -= count;
    }

private:
    const char *m_data;
    int m_left;
};

enum RecordType : uint16_t {
    RtDocument = 0x03E8,
    RtDocumentAtom = 0x03E9,
    RtSlide = 0x03EE,
    RtSlideAtom = 0x03EF,
    RtNotes = 0x03F0,
    RtHandout = 0x0FC9,
    RtNotesAtom = 0x03F1,
    RtEnvironment = 0x03F2,
    RtSlidePersistAtom = 0x03F3,
    RtMainMaster = 0x03F8,
    RtSlideShowInfo = 0x03F9,
    RtSlideViewInfo = 0x03FA,
    RtGuide = 0x03FB,
    RtZoom = 0x03FD,
    RtSlideViewInfoAtom = 0x03FE,
    RtMacros = 0x03FF,
    RtMacrosAtom = 0x0400, ///< number of the object that holds them
    RtShowSettings = 0x0401,
    RtNamedShows = 0x0410,
    RtNamedShow = 0x0411,
    RtNamedShowSlides = 0x0412,
    RtLaterTheme = 0x040E,
    RtLaterColorMap = 0x040F,
    RtMasterNumber = 0x041C,
    RtMergedMasterNumber = 0x041D, ///< of the master that was merged with one of its layouts
    RtLaterLayout = 0x041E,
    RtLaterShapeId = 0x041F,
    RtLaterFooter = 0x0420,
    RtLaterLayoutNumber = 0x0422, ///< of a slide: its master and its layout there
    RtLaterTextStyles = 0x0423,
    RtLaterFooterSwitches = 0x0424, ///< of a master; older programs have the same for all
    RtLaterNotesStyles = 0x0427,
    RtLaterTableStyles = 0x0428,
    RtLaterTiming = 0x2B0B,
    RtTimingSum = 0x2B0D, ///< of the older records when they were written with it
    RtExObjList = 0x0409,
    RtDrawingGroup = 0x040B,
    RtDrawing = 0x040C,
    RtGridSpacing = 0x040D,
    RtList = 0x07D0,
    RtFontCollection = 0x07D5,
    RtSoundCollection = 0x07E4,
    RtSound = 0x07E6,
    RtSoundData = 0x07E7,
    RtColorScheme = 0x07F0,
    RtBulletPictures = 0x07F8,
    RtBulletPicture = 0x07F9,
    RtExObjRef = 0x0BC1,
    RtPlaceholder = 0x0BC3,
    RtLaterPlaceholder = 0x0BDD, ///< its kind, where older programs know only a similar one
    RtOutlineTextRef = 0x0F9E,
    RtTextHeader = 0x0F9F,
    RtTextChars = 0x0FA0,
    RtTextStyle = 0x0FA1,
    RtTextLevels = 0x0FA2,
    RtMasterTextStyle = 0x0FA3,
    RtTextRuler = 0x0FA6,
    RtTextBytes = 0x0FA8,
    RtTextLanguageDefault = 0x0FA9,
    RtTextLanguages = 0x0FAA,
    RtTextStyle9 = 0x0FAC,
    RtMasterTextStyle9 = 0x0FAD,
    RtOutlineTextStyle9 = 0x0FAE,
    RtOutlineTextHeader9 = 0x0FAF,
    RtFont = 0x0FB7,
    RtFontFile = 0x0FB8,
    RtString = 0x0FBA,
    RtExOleObjAtom = 0x0FC3,
    RtExOleEmbed = 0x0FCC,
    RtExOleLink = 0x0FCE,
    RtExOleLinkAtom = 0x0FD1,
    RtKinsoku = 0x0FC8,
    RtKinsokuAtom = 0x0FD2,
    RtExHyperlinkAtom = 0x0FD3,
    RtExHyperlink = 0x0FD7,
    RtSlideNumberField = 0x0FD8,
    RtHeadersFooters = 0x0FD9,
    RtHeadersFootersAtom = 0x0FDA,
    RtTextLinkRange = 0x0FDF,
    RtRecoloring = 0x0FE7, ///< of a picture
    RtLaterHyperlink = 0x0FE4, ///< its number and its tip
    RtExControl = 0x0FEE,
    RtSlideList = 0x0FF0,
    RtAnimationInfoAtom = 0x0FF1,
    RtInteractiveInfo = 0x0FF2,
    RtInteractiveInfoAtom = 0x0FF3,
    RtUserEdit = 0x0FF5,
    RtCurrentUser = 0x0FF6,
    RtDateTimeField = 0x0FF7,
    RtGenericDateField = 0x0FF8,
    RtHeaderField = 0x0FF9,
    RtFooterField = 0x0FFA,
    RtRtfDateTimeField = 0x1015,
    RtMediaAtom = 0x1004,
    RtVideo = 0x1005,
    RtAviMovie = 0x1006,
    RtMciMovie = 0x1007,
    RtMidiAudio = 0x100D,
    RtCdAudio = 0x100E,
    RtWavAudioEmbedded = 0x100F,
    RtWavAudioLink = 0x1010,
    RtExOleObjStorage = 0x1011,
    RtCdAudioAtom = 0x1012,
    RtWavAudioEmbeddedAtom = 0x1013,
    RtAnimationInfo = 0x1014,
    RtProgTags = 0x1388,
    RtProgStringTag = 0x1389,
    RtProgBinaryTag = 0x138A,
    RtBinaryTagData = 0x138B,
    RtPrintOptions = 0x1770,
    RtOwnBytes = 0x3E7A, ///< of a tag of ours: no records
    RtFontSwitches = 0x32C8, ///< of fonts that come along
    RtPageFlags = 0x2EEA,
    RtPersistDirectory = 0x1772,
    RtCryptSession = 0x2F14,
    RtComment = 0x2EE0,
    RtCommentAtom = 0x2EE1,
    RtCommentAuthor = 0x2EE4,
    RtCommentAuthorAtom = 0x2EE5, ///< colour, number of the last comment

    RtArtGroup = 0xF000,
    RtPictureStore = 0xF001,
    RtPage = 0xF002,
    RtShapeGroup = 0xF003,
    RtShape = 0xF004,
    RtDocks = 0xF005,
    RtPictureEntry = 0xF007,
    RtGroupSpace = 0xF009,
    RtShapeAtom = 0xF00A,
    RtOptions = 0xF00B,
    RtTextBox = 0xF00D,
    RtChildAnchor = 0xF00F,
    RtAnchor = 0xF010,
    RtClientData = 0xF011,
    RtConnectorDocks = 0xF012, ///< rule, start, end, connector; sites of start and end
    RtOptions2 = 0xF121,
    RtOptions3 = 0xF122,
};

/// How people saw the document when they saved it.
enum OldView { OldSlide = 1, OldNotesPage = 3, OldSlideSorter = 8 };

struct Record {
    int type = 0, instance = 0;
    const char *data = nullptr;
    int size = 0;

    explicit operator bool() const { return data; }
    Cursor cursor() const { return Cursor(data, size); }
    /// The records inside. Those that claim more than is there are cut.
    std::vector<Record> children() const;
    /// The first of that type; an empty record without one. -1: any instance.
    Record find(int type, int instance = -1) const;
    /// All bytes as UTF-16.
    QString string() const;
};

/// The record that starts at an offset; an empty one where none can be.
Record recordAt(const QByteArray &stream, uint32_t offset);
/// What programs of a later version added to a record: the contents of the binary tag of that name, as records.
Record taggedRecord(const Record &owner, const char *tag);
/// Of a tag of ours that holds bytes.
Record taggedBytes(const Record &owner, const char *tag);

}
