#pragma once
#include "core/store/atom_vector.h"

struct ICommentAuthor;
struct ICommentAuthors;
struct ISlideBase;

/// A remark that somebody left on a slide.
struct IComment : IUnknown {
    /// An author of the document.
    virtual int GetAuthorId() = 0;
    virtual HRESULT SetAuthorId(int id) = 0;
    /// The author's count of comments when he wrote this one.
    virtual int GetIndex() = 0;
    virtual HRESULT SetIndex(int index) = 0;
    virtual const WCHAR *GetText() = 0;
    virtual HRESULT SetText(const WCHAR *text) = 0;
    /// Local time as a Julian date.
    virtual double Now() = 0;
    /// E_FAIL without a date. Any target may be null; days of the week count from 1, Monday.
    virtual HRESULT GetDate(
        int *year, int *month, int *dayOfWeek, int *day, int *hour, int *minute, int *second, int *millisecond) = 0;
    virtual HRESULT SetJulianDate(double date) = 0;
    virtual HRESULT SetDate(
        int year, int month, int dayOfWeek, int day, int hour, int minute, int second, int millisecond) = 0;
    virtual HRESULT GetPosition(int *x, int *y) = 0;
    virtual HRESULT SetPosition(int x, int y) = 0;
    // Null without a known author.
    virtual const WCHAR *GetAuthorInitials() = 0;
    virtual HRESULT SetAuthorInitials(const WCHAR *initials) = 0;
    virtual const WCHAR *GetAuthorName() = 0;
    virtual HRESULT SetAuthorName(const WCHAR *name) = 0;
    virtual int GetAuthorColorIndex() = 0;
};
Z_IID(IComment, "F5EB5ACC-BF19-4F5D-B197-91CA75EFDC75")

struct IComments : IUnknown {
    virtual int Count() = 0;
    virtual HRESULT Item(int index, IComment **out) = 0;
    virtual HRESULT Add(IComment **out) = 0;
    virtual HRESULT Remove(IComment *comment) = 0;
    /// -1 when it isn't here.
    virtual int IndexOf(IComment *comment) = 0;
};
Z_IID(IComments, "EFCDF139-C7B6-4EF1-8A5E-ECA486E01E52")

class KComment : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IComment {
    Z_MAP_BEGIN(KComment)
    Z_ITEM(IKAtomData)
    Z_ITEM(IComment)
    Z_MAP_END
public:
    /// The slide owns its comments.
    explicit KComment(ISlideBase *slide);

    int GetAuthorId() override { return intProperty(AuthorId); }
    HRESULT SetAuthorId(int id) override { return setIntProperty(AuthorId, id); }
    int GetIndex() override { return intProperty(Index); }
    HRESULT SetIndex(int index) override { return setIntProperty(Index, index); }
    const WCHAR *GetText() override { return textProperty(Text); }
    HRESULT SetText(const WCHAR *text) override { return setTextProperty(Text, text); }
    double Now() override;
    HRESULT GetDate(int *year, int *month, int *dayOfWeek, int *day, int *hour, int *minute, int *second,
        int *millisecond) override;
    HRESULT SetJulianDate(double date) override;
    HRESULT SetDate(
        int year, int month, int dayOfWeek, int day, int hour, int minute, int second, int millisecond) override;
    HRESULT GetPosition(int *x, int *y) override;
    HRESULT SetPosition(int x, int y) override;
    const WCHAR *GetAuthorInitials() override;
    HRESULT SetAuthorInitials(const WCHAR *initials) override { return setTextProperty(Initials, initials); }
    const WCHAR *GetAuthorName() override;
    HRESULT SetAuthorName(const WCHAR *name) override { return setTextProperty(Name, name); }
    int GetAuthorColorIndex() override;

private:
    enum Property { AuthorId, Index, Text, Date, Time, Initials, Name, X, Y };
    bool findAuthor(ICommentAuthor **out) const;

    ISlideBase *m_slide;
};

class KComments : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IComments {
    Z_MAP_BEGIN(KComments)
    Z_ITEM(IKAtomData)
    Z_ITEM(IComments)
    Z_MAP_END
public:
    explicit KComments(ISlideBase *slide);
    HRESULT initAtom();

    int Count() override { return comments()->count(); }
    HRESULT Item(int index, IComment **out) override;
    HRESULT Add(IComment **out) override;
    HRESULT Remove(IComment *comment) override;
    int IndexOf(IComment *comment) override;

private:
    using Comments = DlAtomVector<IComment>;
    Comments *comments() const { return objectProperty<Comments>(0); }

    ISlideBase *m_slide;
};

/// Makes him the author, with his next number, of a comment written now. Without a name it is the user.
HRESULT signComment(IComment *comment, ICommentAuthors *authors, QString name = {}, QString initials = {});
