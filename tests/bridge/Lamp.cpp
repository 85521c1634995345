/*
 * Lists the members of Thing and Lamp by name for reflection; the overloads of Fill are told apart
 * by signature.
 */
#include "bridge/Lamp.h"

namespace Hall {

CLASS_MEMBERS(Thing, core::Object, name, Owner)
CLASS_MEMBERS(Lamp, Thing, CONSTRUCTOR(int), oil, secret, wicks, made, hours, onLit, ACCESSOR(light, Light, SetLight),
              OVERLOAD(Fill, std::string(int)), OVERLOAD(Fill, std::string(const std::string&)), Sum, Halve, Drop,
              NAMED(op_Addition, &Lamp::Plus), Ask, Call, Count, Never)

}  // namespace Hall
