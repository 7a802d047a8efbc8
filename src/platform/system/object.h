#pragma once

#include "platform/system/types.h"

// What a class is called and what it derives from. Each class has exactly one, at one address in
// all shared libraries, so the address is a key.
struct CRuntimeClass {
  const char* name;
  const CRuntimeClass* base;  // null for CObject

  // The class itself or one that it derives from.
  bool IsDerivedFrom(const CRuntimeClass* ancestor) const {
    for (const CRuntimeClass* c = this; c != nullptr; c = c->base) {
      if (c == ancestor) return true;
    }
    return false;
  }
};

// Base of everything that is asked for its class while the program runs.
class CObject {
 public:
  virtual ~CObject() = default;

  static const CRuntimeClass* GetThisClass() {
    static const CRuntimeClass this_class{"CObject", nullptr};
    return &this_class;
  }
  virtual const CRuntimeClass* GetRuntimeClass() const { return GetThisClass(); }
  BOOL IsKindOf(const CRuntimeClass* ancestor) const {
    return GetRuntimeClass()->IsDerivedFrom(ancestor);
  }

 protected:
  CObject() = default;
  CObject(const CObject&) = default;
  CObject& operator=(const CObject&) = default;
};

// First line of a class that has a runtime class of its own; its members that follow are public.
//   class QDDriver : public CObject {
//     RUNTIME_CLASS_OF(QDDriver, CObject)
#define RUNTIME_CLASS_OF(class_name, base_name)                                    \
 public:                                                                           \
  static const CRuntimeClass* GetThisClass() {                                     \
    static const CRuntimeClass this_class{#class_name, base_name::GetThisClass()}; \
    return &this_class;                                                            \
  }                                                                                \
  const CRuntimeClass* GetRuntimeClass() const override { return GetThisClass(); }
