#pragma once

// The numbers of these travel on the wire and lie in the file of liked comments.

#include "core/Enum.h"

// Dynamic: the reader's own comments. Like: those that the reader liked. Interaction: what others did with the own
// ones.
ENUM_TYPE(CommentColumn, Hot = 0, New = 1, Dynamic = 2, Like = 3, Interaction = 4)
ENUM_TYPE(CommentAttitude, None = 0, Laud = 1, Trample = 2)       // a like, a dislike
ENUM_TYPE(CommentType, Normal = 0, Preview = 1)                   // on a book, or on its outline
ENUM_TYPE(CommentLevel, OnlyLogin = 0, EveryOne = 1, Nobody = 2)  // who may write
ENUM_TYPE(CommentKind, Main = 0, Additional = 1, None = 2)        // an answer to a comment, one inside a thread, a like
