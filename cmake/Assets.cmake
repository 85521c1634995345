# The target `assets` fills BUILD/assets, the folder that the app looks for beside its binary: pictures drawn from
# assets/art, fonts from their Debian packages, and links to everything else, so that an edited layout or text is
# there at the next start.

set(assets ${CMAKE_BINARY_DIR}/assets)
file(MAKE_DIRECTORY ${assets}/fonts)

file(STRINGS assets/fonts/fonts.txt faces REGEX "^[^#]")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS assets/fonts/fonts.txt)
file(COPY_FILE ${CMAKE_SOURCE_DIR}/assets/fonts/fonts.txt ${assets}/fonts/fonts.txt ONLY_IF_DIFFERENT)
foreach(face IN LISTS faces)
  separate_arguments(fields UNIX_COMMAND "${face}")
  list(POP_FRONT fields name file package)
  if(NOT EXISTS ${file})
    message(FATAL_ERROR "The font ${file} is missing. Install the package ${package}, or name the file's place in assets/fonts/fonts.txt.")
  endif()
  file(COPY_FILE ${file} ${assets}/fonts/${name} ONLY_IF_DIFFERENT)
endforeach()

file(GLOB shipped LIST_DIRECTORIES true RELATIVE ${CMAKE_SOURCE_DIR}/assets CONFIGURE_DEPENDS assets/*)
list(REMOVE_ITEM shipped art fonts texts)
# Texts are linked one by one, because the list of regions is made and joins them.
if(IS_SYMLINK ${assets}/texts)
  file(REMOVE ${assets}/texts)
endif()
file(MAKE_DIRECTORY ${assets}/texts)
file(GLOB texts RELATIVE ${CMAKE_SOURCE_DIR}/assets CONFIGURE_DEPENDS assets/texts/*)
list(APPEND shipped ${texts})
foreach(name IN LISTS shipped)
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/assets/${name} ${assets}/${name} SYMBOLIC)
endforeach()

file(GLOB_RECURSE art CONFIGURE_DEPENDS assets/art/*.svg)
# Changes when a picture is removed, which no time stamp shows.
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/art.txt CONTENT "${art}")
add_custom_command(OUTPUT ${assets}/sprites.json
  COMMAND atlas ${CMAKE_SOURCE_DIR}/assets/art ${assets}
  DEPENDS atlas ${art} ${CMAKE_BINARY_DIR}/art.txt
  COMMENT "Drawing the art" VERBATIM)
add_custom_command(OUTPUT ${assets}/emoji/names.txt
  COMMAND ${CMAKE_SOURCE_DIR}/tools/emoji.py ${assets}/fonts/NotoColorEmoji.ttf ${assets}/emoji
  DEPENDS ${CMAKE_SOURCE_DIR}/tools/emoji.py ${assets}/fonts/NotoColorEmoji.ttf
  COMMENT "Taking the emoji out of their font" VERBATIM)

set(regions /usr/share/iso-codes/json/iso_3166-1.json /usr/share/iso-codes/json/iso_3166-2.json)
foreach(file IN LISTS regions)
  if(NOT EXISTS ${file})
    message(FATAL_ERROR "${file} is missing. Run tools/setup, or install the package iso-codes.")
  endif()
endforeach()
add_custom_command(OUTPUT ${assets}/texts/areaInfos.json
  COMMAND ${CMAKE_SOURCE_DIR}/tools/regions.py ${regions} ${assets}/texts/areaInfos.json
  DEPENDS tools/regions.py ${regions}
  COMMENT "Listing the regions" VERBATIM)

add_custom_target(assets ALL DEPENDS ${assets}/emoji/names.txt ${assets}/texts/areaInfos.json ${assets}/sprites.json)
