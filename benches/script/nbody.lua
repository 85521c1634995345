local function body(x, y, z, vx, vy, vz, mass)
    return { x = x, y = y, z = z, vx = vx, vy = vy, vz = vz, mass = mass }
end
local bodies = {
    body(0, 0, 0, 0, 0, 0, 39.47),
    body(4.84, -1.16, -0.1, 0.6, 2.81, -0.02, 0.037),
    body(8.34, 4.12, -0.4, -1.01, 1.82, 0.008, 0.011),
    body(12.89, -15.11, -0.22, 1.08, 0.86, -0.01, 0.0017),
    body(15.37, -25.91, 0.17, 0.97, 0.59, -0.03, 0.002)
}
local function advance(bodies, count, dt)
    for i = 1, count do
        local a = bodies[i]
        for k = i + 1, count do
            local b = bodies[k]
            local dx = a.x - b.x
            local dy = a.y - b.y
            local dz = a.z - b.z
            local distance = math.sqrt(dx * dx + dy * dy + dz * dz)
            local pull = dt / (distance * distance * distance)
            a.vx = a.vx - dx * b.mass * pull
            a.vy = a.vy - dy * b.mass * pull
            a.vz = a.vz - dz * b.mass * pull
            b.vx = b.vx + dx * a.mass * pull
            b.vy = b.vy + dy * a.mass * pull
            b.vz = b.vz + dz * a.mass * pull
        end
    end
    for i = 1, count do
        local a = bodies[i]
        a.x = a.x + dt * a.vx
        a.y = a.y + dt * a.vy
        a.z = a.z + dt * a.vz
    end
end
for step = 1, 100000 do advance(bodies, 5, 0.001) end
print(math.floor(bodies[2].x * 1000000))
