#pragma once
#include "core/store/atom_vector.h"

#include <QHash>
#include <QSet>
#include <QString>

/// Somebody who wrote comments. Comments name their author by id.
struct ICommentAuthor : IUnknown {
    virtual int GetId() = 0;
    virtual HRESULT SetId(int id) = 0;
    virtual const WCHAR *GetName() = 0;
    virtual HRESULT SetName(const WCHAR *name) = 0;
    virtual const WCHAR *GetInitials() = 0;
    virtual HRESULT SetInitials(const WCHAR *initials) = 0;
    /// The number of his last comment.
    virtual int GetLastIndex() = 0;
    virtual HRESULT SetLastIndex(int index) = 0;
    virtual int GetColorIndex() = 0;
    virtual HRESULT SetColorIndex(int index) = 0;
};
Z_NAMED_IID(ICommentAuthor)

struct ICommentAuthors : IUnknown {
    virtual int Count() = 0;
    virtual HRESULT Item(int index, ICommentAuthor **out) = 0;
    virtual HRESULT FindById(int id, ICommentAuthor **out) = 0;
    virtual HRESULT New(ICommentAuthor **out) = 0;
    virtual HRESULT Remove(ICommentAuthor *author) = 0;
    /// Answers the author's id. Names differ when a letter's case does.
    virtual int FindOrAdd(const WCHAR *name, const WCHAR *initials) = 0;
};
Z_IID(ICommentAuthors, "B8A673F8-0A96-437D-B9E9-E2A34D4D10F8")

class KCommentAuthor : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public ICommentAuthor {
    Z_MAP_BEGIN(KCommentAuthor)
    Z_ITEM(IKAtomData)
    Z_ITEM(ICommentAuthor)
    Z_MAP_END
public:
    KCommentAuthor();

    int GetId() override { return intProperty(0); }
    HRESULT SetId(int id) override { return setIntProperty(0, id); }
    const WCHAR *GetName() override { return textProperty(1); }
    HRESULT SetName(const WCHAR *name) override { return setTextProperty(1, name); }
    const WCHAR *GetInitials() override { return textProperty(2); }
    HRESULT SetInitials(const WCHAR *initials) override { return setTextProperty(2, initials); }
    int GetLastIndex() override { return intProperty(3); }
    HRESULT SetLastIndex(int index) override { return setIntProperty(3, index); }
    int GetColorIndex() override { return intProperty(4); }
    HRESULT SetColorIndex(int index) override { return setIntProperty(4, index); }
};

class KCommentAuthors : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public ICommentAuthors {
    Z_MAP_BEGIN(KCommentAuthors)
    Z_ITEM(IKAtomData)
    Z_ITEM(ICommentAuthors)
    Z_MAP_END
public:
    KCommentAuthors();
    HRESULT initAtom();

    int Count() override { return authors()->count(); }
    HRESULT Item(int index, ICommentAuthor **out) override;
    HRESULT FindById(int id, ICommentAuthor **out) override;
    HRESULT New(ICommentAuthor **out) override;
    HRESULT Remove(ICommentAuthor *author) override;
    int FindOrAdd(const WCHAR *name, const WCHAR *initials) override;

private:
    using Authors = DlAtomVector<ICommentAuthor>;
    Authors *authors() const { return objectProperty<Authors>(0); }

    /// What is asked for each comment, about as many authors as a stranger's file likes. Those who are there keep their id, name and colour.
    struct Known {
        int count = 0; ///< so many were looked at
        QHash<int, int> byId {};
        QHash<QString, int> byName {};
        QSet<int> colors {};
        int nextId = 1, nextColor = 0;
    };
    const Known &known();

    Known m_known;
    int m_count = 0; ///< else others came or went
};
