#pragma once
#include <QPair>

struct IUnknown;

/// What an automation object stands for. Most are made anew whenever somebody asks: two with the same kind and the same
/// model are the same for people. Others stand for themselves.
using ModelBehind = QPair<const void *, int>;

ModelBehind modelBehind(IUnknown *object);
