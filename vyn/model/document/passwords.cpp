/*
 * Gets the presentation's crypt document as a plain IUnknown and queries that for the interface
 * that carries passwords.
 */
#include "vyn/model/document/passwords.h"

#include "vyn/model/document/presentation_operations.h"

zbase::tv_stdptr<IKDocumentPasswords> passwordsOf(IPresentation *presentation)
{
    zbase::tv_stdptr<IUnknown> holder;
    if (presentation)
        presentation->getCryptDocument(holder.put());
    return holder.query<IKDocumentPasswords>();
}
