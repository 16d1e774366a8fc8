#pragma once
// Members of automation interfaces as classes declare them.

#define Z_GETTER(Type, Name) HRESULT get_##Name(Type *result) override;

#define Z_PROPERTY(Type, Name)                                                                                         \
    HRESULT get_##Name(Type *result) override;                                                                         \
    HRESULT put_##Name(Type value) override;
