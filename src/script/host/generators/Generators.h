#pragma once

// Tools for the build that write C++ for the bridge. A program that links the types calls them and saves the text;
// whoever includes that text has included the declarations of the types before. tests/bridge/ does both.
//
//     Write("Goods.inc", GenerateQuelbaClass(Goods::StaticType()).Generate());
//     TypeManager::SetFastReflectClass(&Goods::StaticType(), std::make_shared<QuelbaClass_Shop_Goods>());

#include <memory>
#include <string>
#include <vector>

#include "core/Type.h"

namespace Quelba::QuelbaReflect {

class GenerateQuelbaClass;

// Says which members scripts get.
class ClassFilter {
public:
    virtual ~ClassFilter() = default;
    virtual bool CheckField(const GenerateQuelbaClass&, const core::Type&, const core::Member&) { return true; }
    virtual bool CheckEvent(const GenerateQuelbaClass&, const core::Type&, const core::Member&) { return true; }
    virtual bool CheckProperty(const GenerateQuelbaClass&, const core::Type&, const core::Member&) { return true; }
    virtual bool CheckMethod(const GenerateQuelbaClass&, const core::Type&, const core::Member&) { return true; }
};

// A fixed table of one type's members. The name under which a class offers a member need not be its name in C++, so the
// table runs each one through the entry that the class has compiled for it.
class GenerateQuelbaClass {
public:
    using Members = std::vector<const core::Member*>;
    explicit GenerateQuelbaClass(const core::Type& type);

    const std::string& QuelbaClassName() const { return m_QuelbaClassName; }
    const Members& AllFields() const { return m_AllFields; }
    const Members& AllEvents() const { return m_AllEvents; }
    const Members& AllPropertys() const { return m_AllPropertys; }
    const Members& AllMethods() const { return m_AllMethods; }
    void SetClassFilter(std::shared_ptr<ClassFilter> filter);

    std::string Generate() const;

private:
    using Check = bool (ClassFilter::*)(const GenerateQuelbaClass&, const core::Type&, const core::Member&);
    void Choose(const Members& all, Check check, Members& chosen) const;
    std::string MethodClass(std::string_view name, const Members& overloads, bool constructors) const;

    const core::Type& m_Type;
    std::string m_FullName, m_QuelbaClassName;
    std::shared_ptr<ClassFilter> m_ClassFilter = std::make_shared<ClassFilter>();
    Members m_AllFields, m_AllEvents, m_AllPropertys, m_AllMethods;
};

// The class QuelbaDelegateFactoryGenerated, whose Initialize(script) makes it the factory of the listed types.
class GenerateQuelbaDelegate {
public:
    void AddType(const core::Type* type);
    // 0: it looks a type up in a table; else it tests them in turn.
    std::string Generate(int buildType);

private:
    std::vector<const core::Type*> m_Delegates;
};

// A class whose Initialize(script) gives each listed type a global of its full name.
class GenerateQuelbaType {
public:
    std::string Namespace = "QuelbaType", ClassName = "QuelbaTypeFactory";
    void AddType(const core::Type* type);
    std::string Generate();

private:
    std::vector<const core::Type*> m_Types;
};

}  // namespace Quelba::QuelbaReflect
