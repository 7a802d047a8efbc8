# Copies the pages FROM their sources TO where the web server finds them. Scripts and style sheets get
# names that change with their content: a browser keeps files for hours, and must not run an old one
# with a new page.
file(GLOB old "${TO}/*.js" "${TO}/*.css")
if(old)
  file(REMOVE ${old})
endif()
file(READ "${FROM}/index.html" index)
file(GLOB parts "${FROM}/*.js" "${FROM}/*.css")
foreach(part IN LISTS parts)
  cmake_path(GET part STEM stem)
  cmake_path(GET part EXTENSION extension)
  file(SHA256 "${part}" sum)
  string(SUBSTRING "${sum}" 0 8 sum)
  set(name "${stem}.${sum}${extension}")
  file(COPY_FILE "${part}" "${TO}/${name}")
  string(REPLACE "\"${stem}${extension}\"" "\"${name}\"" index "${index}")
endforeach()
file(WRITE "${TO}/index.html" "${index}")
