local point = { x = 0, y = 1, z = 2 }
for i = 1, 10000000 do
    point.x = point.y + point.z
    point.y = point.z
    point.z = point.x - point.y
end
print(point.x, point.y, point.z)
