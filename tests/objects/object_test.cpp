/*
 * Checks how objects get their numbers, that they are written once, and how resources handle their
 * names. Numbering works in passes: AssignNumber takes the next free number and returns the one
 * that is free afterwards, so the same value coming back means that nothing was assigned.
 */
#include "objects/core/object.h"

#include <gtest/gtest.h>

#include "support/object_frame.h"

using namespace DEDIRO;
using Object = EmptyObject<CBaseObject>;
using Resource = EmptyObject<CBaseResource>;

TEST(Object, NumberingRule) {
  Object plain;
  EXPECT_EQ(plain.AssignNumber(5, false, false), 5u);
  EXPECT_EQ(plain.AssignNumber(5, false, true), 6u);
  EXPECT_EQ(plain.GetNumber(), 5u);
  // An object that has its number keeps it, and 6 stays free.
  EXPECT_EQ(plain.AssignNumber(6, false, true), 6u);

  Object deferred;
  // The first call with the second argument set only marks the object as pending; a later one with
  // both flags set gives it the number.
  EXPECT_EQ(deferred.AssignNumber(5, true, true), 5u);
  EXPECT_TRUE(deferred.IsPending());
  EXPECT_EQ(deferred.AssignNumber(5, false, true), 5u);
  EXPECT_EQ(deferred.AssignNumber(5, true, false), 5u);
  EXPECT_EQ(deferred.AssignNumber(5, true, true), 6u);
  EXPECT_TRUE(deferred.IsNumbered());

  Resource unused(ResourceKind::Font);
  // A new resource is not in use, so it gets no number, unlike the plain object above.
  EXPECT_EQ(unused.AssignNumber(5, false, true), 5u);
  EXPECT_FALSE(unused.IsNumbered());
}

TEST(Object, IsWrittenOnce) {
  Object object;
  object.SetNumber(7);
  EXPECT_TRUE(object.beginWriting());
  EXPECT_FALSE(object.beginWriting());
  EXPECT_EQ(object.GetNumber(), 7u);
  EXPECT_TRUE(object.IsInUse());
}

TEST(Resource, Names) {
  RandomNames names(1);
  Resource space(ResourceKind::ColorSpace);
  space.CreateResName("CS", names);
  // The slash, the two letters given and eight random ones make 11.
  EXPECT_EQ(space.GetResNameLen(), 11u);
  EXPECT_EQ(space.GetResName().substr(0, 3), "/CS");
  const std::string letters = names.MakeRandomResName("").substr(1) + space.GetResName().substr(3);
  EXPECT_EQ(letters.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUWXYZabcdefghijklmnopqrstuvwxyz"),
            std::string::npos);
  EXPECT_NE(letters.substr(0, 8), letters.substr(8));

  space.SetAltName("/Other");
  EXPECT_FALSE(space.IsInUse());
  // The other name has precedence, and asking through UseName marks the resource as used; the
  // getters do not.
  EXPECT_EQ(space.UseName(), "/Other");
  EXPECT_TRUE(space.IsInUse());

  Resource second(ResourceKind::ColorSpace);
  second.SetResName("/Second");
  // The other name moves along with the first, but whether a resource is in use stays where it
  // was.
  second.SwapNames(space);
  EXPECT_EQ(space.UseName(), "/Second");
  EXPECT_FALSE(second.IsInUse());
  EXPECT_EQ(second.GetAltName(), "/Other");
}
