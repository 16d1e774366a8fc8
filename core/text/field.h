#pragma once
// Fields: text that is made when it is shown.
#include "core/base/unknown.h"

#include <QDateTime>
#include <QString>

struct IKTextFont;

enum TxFieldKind {
    FieldSlideNumber = 0x0FD8,
    FieldDateTime = 0x0FF7,
    FieldDateTimeAlt = 0x0FF8,
    FieldHeader = 0x0FF9,
    FieldFooter = 0x0FFA,
    FieldDateTimeCustom = 0x1015,
};

/// Collects the spans that a field shows.
class KTextRenderBase {
public:
    virtual ~KTextRenderBase() = default;
    virtual HRESULT AddSpan(const WCHAR *text, int n, IKTextFont *font, int a, int b) = 0;
};

/// A field's source of text; counted. Tied to one character of a stream.
class KPlaceholderFilter {
public:
    KPlaceholderFilter() = default;
    KPlaceholderFilter(const KPlaceholderFilter &) = delete;
    KPlaceholderFilter &operator=(const KPlaceholderFilter &) = delete;

    virtual HRESULT _QueryInterface(const GUID &id, void **out);
    virtual uint32_t AddRef();
    virtual uint32_t Release();

    /// Hands getText to the renderer as one span with the run's font.
    virtual HRESULT renderSpan(KTextRenderBase *renderer);
    /// TxFieldKind.
    virtual int fieldKind() const = 0;
    virtual HRESULT clone(KPlaceholderFilter **out) = 0;
    /// New text for the caller; a failure shows nothing.
    virtual HRESULT getText(BSTR *out) = 0;
    virtual void SetRunRange(int start, int length);

    /// The font of the run that the field stands in. Valid while the field is asked.
    void SetChpx(IKTextFont *font);

protected:
    virtual ~KPlaceholderFilter();

    IKTextFont *m_font = nullptr;
    int m_runStart = 0;
    int m_runLength = 0;

private:
    int32_t m_count = 1;
};

/// A date or time: one of the numbered formats of the run's language, or a pattern of its own.
class KRtfDateTimeFilter : public KPlaceholderFilter {
public:
    static constexpr int FormatCount = 13;

    /// A fixed date shows the moment in which the field was made.
    KRtfDateTimeFilter(int formatIndex, bool update);
    explicit KRtfDateTimeFilter(const QString &pattern);

    int fieldKind() const override;
    HRESULT clone(KPlaceholderFilter **out) override;
    HRESULT getText(BSTR *out) override;
    QString textIn(int language) const;
    int formatIndex() const { return m_index; }
    /// The pattern of a custom field as new text for the caller; fails for a numbered format.
    HRESULT GetDateTimeCustomText(BSTR *out) const;

protected:
    ~KRtfDateTimeFilter() override = default;

private:
    QString m_pattern; ///< empty: by number
    QDateTime m_fixed; ///< invalid: the current time
    int m_index = 0;
};

/// A date or time in one of the numbered formats of the run's language. update: the current time, else the time now.
HRESULT _TxCreateDateTime(int formatIndex, int update, KPlaceholderFilter **out);
/// The same from a name such as "datetime3", or a name and a format of its own.
HRESULT _TxCreateDateTimeText(const WCHAR *format, KPlaceholderFilter **out);
/// The pattern of a language, such as "yyyy-mm-dd hh:mm AM/PM"; empty when there is none.
QString _TxGetDateTimeFormat(int language, int formatIndex);

/// Tells fields which slide is shown. Implemented by the program; set it before painting a slide.
