#pragma once

// CORE_EACH(macro, context, a, b, c) expands to macro(context, a) macro(context, b) macro(context, c), for up to a
// thousand items. A macro cannot call itself, so a chain of sixteen takes as many items at once, and CORE_SCAN starts
// the chain again while items are left. CORE_EACH_INNER is the same once more, for a list inside an item.

#define CORE_PARENS ()

#define CORE_SCAN(...) CORE_SCAN2(CORE_SCAN2(CORE_SCAN2(CORE_SCAN2(__VA_ARGS__))))
#define CORE_SCAN2(...) CORE_SCAN1(CORE_SCAN1(CORE_SCAN1(CORE_SCAN1(__VA_ARGS__))))
#define CORE_SCAN1(...) CORE_SCAN0(CORE_SCAN0(CORE_SCAN0(CORE_SCAN0(__VA_ARGS__))))
#define CORE_SCAN0(...) __VA_ARGS__

#define CORE_EACH(m, c, ...) __VA_OPT__(CORE_SCAN(CORE_E0(m, c, __VA_ARGS__)))
#define CORE_E0(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E1(m, c, __VA_ARGS__))
#define CORE_E1(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E2(m, c, __VA_ARGS__))
#define CORE_E2(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E3(m, c, __VA_ARGS__))
#define CORE_E3(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E4(m, c, __VA_ARGS__))
#define CORE_E4(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E5(m, c, __VA_ARGS__))
#define CORE_E5(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E6(m, c, __VA_ARGS__))
#define CORE_E6(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E7(m, c, __VA_ARGS__))
#define CORE_E7(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E8(m, c, __VA_ARGS__))
#define CORE_E8(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E9(m, c, __VA_ARGS__))
#define CORE_E9(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E10(m, c, __VA_ARGS__))
#define CORE_E10(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E11(m, c, __VA_ARGS__))
#define CORE_E11(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E12(m, c, __VA_ARGS__))
#define CORE_E12(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E13(m, c, __VA_ARGS__))
#define CORE_E13(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E14(m, c, __VA_ARGS__))
#define CORE_E14(m, c, x, ...) m(c, x) __VA_OPT__(CORE_E15(m, c, __VA_ARGS__))
#define CORE_E15(m, c, x, ...) m(c, x) __VA_OPT__(CORE_AGAIN CORE_PARENS(m, c, __VA_ARGS__))
#define CORE_AGAIN() CORE_E0

#define CORE_INNER_SCAN(...) CORE_INNER_SCAN1(CORE_INNER_SCAN1(CORE_INNER_SCAN1(CORE_INNER_SCAN1(__VA_ARGS__))))
#define CORE_INNER_SCAN1(...) CORE_INNER_SCAN0(CORE_INNER_SCAN0(CORE_INNER_SCAN0(CORE_INNER_SCAN0(__VA_ARGS__))))
#define CORE_INNER_SCAN0(...) __VA_ARGS__

#define CORE_EACH_INNER(m, c, ...) __VA_OPT__(CORE_INNER_SCAN(CORE_I0(m, c, __VA_ARGS__)))
#define CORE_I0(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I1(m, c, __VA_ARGS__))
#define CORE_I1(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I2(m, c, __VA_ARGS__))
#define CORE_I2(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I3(m, c, __VA_ARGS__))
#define CORE_I3(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I4(m, c, __VA_ARGS__))
#define CORE_I4(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I5(m, c, __VA_ARGS__))
#define CORE_I5(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I6(m, c, __VA_ARGS__))
#define CORE_I6(m, c, x, ...) m(c, x) __VA_OPT__(CORE_I7(m, c, __VA_ARGS__))
#define CORE_I7(m, c, x, ...) m(c, x) __VA_OPT__(CORE_INNER_AGAIN CORE_PARENS(m, c, __VA_ARGS__))
#define CORE_INNER_AGAIN() CORE_I0
