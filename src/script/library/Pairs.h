#pragma once

#include "script/values/Object.h"

namespace Quelba {

class IteratorMap;
class Script;
class Shape;

// One step of a walk that `pairs` began: the function "next" of an iterator map. It puts the entry it arrives at into
// that map, under "key" and "value", also when it is called through another object.
class PairsStep : public QuelbaHandle {
public:
    using QuelbaHandle::QuelbaHandle;
    // False at the end, and from then on; "key" and "value" stay as they are.
    virtual bool Next() = 0;
    ScriptValue Call(const ScriptValue&, const ScriptValue*, int) final { return Next(); }

    ~PairsStep() override;

protected:
    void Give(ScriptValue&& key, const ScriptValue& value);
    void GiveValue(const ScriptValue& value);

private:
    friend class IteratorMap;
    static constexpr int keySlot = 1, valueSlot = 2;  // of the usual shape
    void GiveByName(const ScriptValue& key, const ScriptValue& value);
    // Not counted: the map owns the step, and a circle in every loop would leave its garbage to the cycle pass.
    IteratorMap* map = nullptr;
    // The map's shape when "key" and "value" lie in the slots behind "next", which is so unless a script changed it.
    const Shape* usual = nullptr;
};

// A new iterator map over an array, map, host collection, instance, class or the global table.
ScriptValue MakePairs(Script& script, const ScriptValue& collection);

}  // namespace Quelba
