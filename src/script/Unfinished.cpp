// Stand-ins for what is not written yet. Each gives way to the real function as soon as there is one.

#include "script/ScriptContext.h"
#include "script/library/LibraryBasis.h"
#include "script/library/LibraryIO.h"
#include "script/library/LibraryJson.h"
#include "script/library/LibraryMath.h"
#include "script/library/LibraryUserdata.h"
#include "script/library/ProtoArray.h"
#include "script/library/ProtoBoolean.h"
#include "script/library/ProtoFunction.h"
#include "script/library/ProtoMap.h"
#include "script/library/ProtoNumber.h"
#include "script/library/ProtoObject.h"
#include "script/library/ProtoString.h"

#define WEAK __attribute__((weak))

namespace Quelba {

WEAK void DestroyLinked(LinkedFunction*) {}
WEAK ScriptValue ScriptContext::ExecuteFast(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                            const HeapRef<InternalValue>* internalValues) {
    return ExecutePlain(thisObject, args, length, internalValues);
}

WEAK void LibraryBasis::Load(Script&) {}
WEAK void LibraryIO::Load(Script&) {}
WEAK void LibraryJson::Load(Script&) {}
WEAK void LibraryMath::Load(Script&) {}
WEAK void LibraryUserdata::Load(Script&) {}
WEAK void ProtoArray::Load(Script&, ScriptType&) {}
WEAK void ProtoBoolean::Load(Script&, ScriptType&) {}
WEAK void ProtoFunction::Load(Script&, ScriptType&) {}
WEAK void ProtoMap::Load(Script&, ScriptType&) {}
WEAK void ProtoNumber::Load(Script&, ScriptType&) {}
WEAK void ProtoObject::Load(Script&, ScriptType&) {}
WEAK void ProtoString::Load(Script&, ScriptType&) {}

}  // namespace Quelba
