#pragma once

// Members of any registered class by name. What does not exist is logged, and the result is T{}.
//
//     ReflectionUtils::GetProperty<core::Object*>("BookLogic", "Instance")

#include <string>
#include <vector>

#include "core/Any.h"

namespace Common {

class ReflectionUtils : public core::Object {
    CLASS_TYPE(ReflectionUtils)

public:
    // Statics take no instance.
    template <class T>
    static T GetField(core::Object* instance, const std::string& typeName, const std::string& fieldName) {
        return Cast<T>(Read(core::Member::Field, instance, typeName, fieldName), "field", fieldName);
    }
    template <class T>
    static T GetField(const std::string& typeName, const std::string& fieldName) {
        return GetField<T>(nullptr, typeName, fieldName);
    }
    template <class T>
    static T GetProperty(core::Object* instance, const std::string& typeName, const std::string& propertyName) {
        return Cast<T>(Read(core::Member::Property, instance, typeName, propertyName), "property", propertyName);
    }
    template <class T>
    static T GetProperty(const std::string& typeName, const std::string& propertyName) {
        return GetProperty<T>(nullptr, typeName, propertyName);
    }
    // The static method whose parameters have the types of these arguments; an empty one fits any.
    template <class T>
    static T Call(const std::string& typeName, const std::string& methodName, std::vector<core::Any> args = {}) {
        return Cast<T>(Invoke(typeName, methodName, args), "method", methodName);
    }
    static void Call(const std::string& typeName, const std::string& methodName, std::vector<core::Any> args = {}) {
        Invoke(typeName, methodName, args);
    }

    // From now on, calls of the target by its name run the other method; calls in C++ stay as they are. Both need
    // these parameters. False when there is no such pair.
    static bool ReplaceMethod(const core::Type& targetType, const std::string& targetMethod,
                              const core::Type& injectType, const std::string& injectMethod,
                              const std::vector<const core::Type*>& types = {});
    // Leaves the method as it is.
    static void WrapMethod(const core::Type& input, const std::string& name, const core::Type& injectType,
                           const std::string& injectMethod) {}

private:
    static core::Any Read(core::Member::What what, core::Object* instance, const std::string& typeName,
                          const std::string& name);
    static core::Any Invoke(const std::string& typeName, const std::string& name, std::vector<core::Any>& args);
    static void ReportCast(const char* what, const std::string& name);

    template <class T>
    static T Cast(const core::Any& value, const char* what, const std::string& name) {
        if constexpr (std::is_same_v<T, core::Any>) {
            return value;
        } else if constexpr (std::is_pointer_v<T>) {
            T const object = core::As<std::remove_pointer_t<T>>(value.Object());
            if (value.Object() && !object) ReportCast(what, name);
            return object;
        } else {
            if (value && !value.As<T>()) ReportCast(what, name);
            return value.Get<T>();
        }
    }
};

}  // namespace Common
